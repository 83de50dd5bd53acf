/**
 * Changes of the node's rows. Those that arrive together share a commit: each succeeds or is undone alone, and nobody hears
 * of any before all are on the disk.
 */
import type { NodeDatabase } from './database'
import type { Rows, Written } from './rows'

/** Runs a change and answers how to tell its result once the commit has ended well. */
type Run = () => () => void

interface Waiting {
  readonly run: Run
  readonly fail: (error: unknown) => void
}

interface Listener {
  /** Each row as it is written. */
  written(row: Written): void
  /** These rows aren't as they were told. */
  undone(rows: readonly Written[]): void
  committed(rows: readonly Written[]): void
}

export class Changes {
  #waiting: Waiting[] = []
  #written: Written[] = []

  constructor(
    private readonly database: NodeDatabase,
    private readonly rows: Rows,
    private readonly listener: Listener,
  ) {
    rows.onWrite = (row) => {
      this.#written.push(row)
      listener.written(row)
    }
  }

  /** Makes a change within the next commit. The answer comes when it is on the disk; what the change throws undoes it. */
  make<T>(change: () => T): Promise<T> {
    return new Promise((resolve, fail) => {
      // within the commit's transaction, better-sqlite3 makes this one a savepoint
      const attempt = this.database.transaction(change)
      const run = () => {
        const before = this.#written.length
        try {
          const result = attempt()
          return () => resolve(result)
        } catch (error) {
          if (!this.database.inTransaction) throw error
          this.#undo(before)
          return () => fail(error)
        }
      }
      if (this.#waiting.push({ run, fail }) === 1) setImmediate(() => this.#commit())
    })
  }

  #commit() {
    const waiting = this.#waiting
    this.#waiting = []
    const before = this.rows.latest
    let tell: (() => void)[]
    try {
      tell = this.database.transaction(() => {
        const results = waiting.map(({ run }) => run())
        if (this.rows.latest > before) this.rows.keepLatest()
        return results
      })()
    } catch (error) {
      // a full disk, most likely: nothing of all this has happened
      this.#undo(0)
      this.rows.latest = before
      tell = waiting.map(
        ({ fail }) =>
          () =>
            fail(error),
      )
    }
    const written = this.#written
    this.#written = []
    if (written.length > 0) this.listener.committed(written)
    for (const result of tell) result()
  }

  #undo(from: number) {
    const undone = this.#written.splice(from)
    if (undone.length === 0) return
    this.rows.reset()
    this.listener.undone(undone)
  }
}
