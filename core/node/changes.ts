/**
 * Makes changes of the node's rows. Changes that arrive together share a commit, and nobody hears of any of them before all are
 * on the disk. A refused change doesn't affect the others.
 */
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { isDiskFull, Reserve } from '../../host/system/reserve'
import { CoreError } from '../../src/core_bridge/native_core'
import { nodeDiskFull } from '../protocol/node_operations'
import type { NodeDatabase } from './database'
import type { Rows, Written } from './rows'
import type { Holder } from './shares'
import { Turns } from './turns'

/**
 * After this time, in milliseconds, a commit takes in no more changes. The others wait for the next one, together with those
 * that have arrived since.
 */
const batchMs = 20

interface Waiting {
  /** The change deletes something, so it may use the space that is reserved for a full disk. */
  readonly removes: boolean
  /** Undefined for changes by the node itself. */
  readonly who: Holder | undefined
  /** Makes the change. Returns a function that reports the result. */
  readonly run: () => () => void
  readonly fail: (error: unknown) => void
}

/** Prints database errors for those who run the node. The caller gets a refusal without details. */
const refusalFor = (error: unknown) => {
  if (!(error instanceof Database.SqliteError)) return error
  console.error(error.message)
  return new CoreError(isDiskFull(error) ? nodeDiskFull : 'internal error')
}

interface Listener {
  /** Called for each row when it is written, before the commit. */
  written(row: Written): void
  /** Called if rows that were written are undone. */
  undone(rows: readonly Written[]): void
  committed(rows: readonly Written[]): void
}

export class Changes {
  #waiting: Waiting[] = []
  #written: Written[] = []
  readonly #reserve: Reserve

  constructor(
    private readonly database: NodeDatabase,
    private readonly rows: Rows,
    private readonly listener: Listener,
    private readonly turns = new Turns(),
  ) {
    this.#reserve = new Reserve(dirname(database.name))
    rows.onWrite = (row) => {
      this.#written.push(row)
      listener.written(row)
    }
  }

  /**
   * Makes a change within one of the next commits. Resolves when it is on the disk. If `change` throws, the change is undone.
   */
  make<T>(change: () => T, { removes = false, who }: Partial<Pick<Waiting, 'removes' | 'who'>> = {}): Promise<T> {
    return new Promise((resolve, fail) => {
      const run = () => {
        const result = who ? this.turns.spend(who, change) : change()
        return () => resolve(result)
      }
      if (this.#waiting.push({ removes, who, run, fail }) === 1) setImmediate(() => this.#commit())
    })
  }

  #commit() {
    const waiting = this.turns.inOrder(this.#waiting)
    this.#waiting = []
    const results = this.#makeAll(waiting)
    if (this.#waiting.length > 0) setImmediate(() => this.#commit())
    const written = this.#written
    this.#written = []
    try {
      if (written.length > 0) this.listener.committed(written)
    } catch (error) {
      // the change is on the disk, so its caller has to hear that it has succeeded
      console.error(error)
    }
    for (const tell of results) tell()
  }

  /** Makes as many changes as one commit takes; the others wait again. Returns functions that tell the callers the results. */
  #makeAll(changes: readonly Waiting[]): readonly (() => void)[] {
    const writtenBefore = this.#written.length
    const latestBefore = this.rows.latest
    const until = performance.now() + batchMs
    try {
      const results = this.database.transaction(() => {
        const made: (() => void)[] = []
        for (const change of changes) {
          made.push(this.#make(change))
          if (performance.now() > until) break
        }
        if (this.rows.latest > latestBefore) this.rows.keepLatest()
        return made
      })()
      this.#waiting.push(...changes.slice(results.length))
      return results
    } catch (error) {
      this.#undo(writtenBefore, latestBefore)
      // at most once: while something runs in the reserve, its file doesn't exist
      if (changes.some((change) => this.#mayUseReserve(change, error))) {
        const removed = this.#reserve.runInReserve(() => this.#makeAll(changes.filter(({ removes }) => removes)))
        return [...removed, ...this.#makeAll(changes.filter(({ removes }) => !removes))]
      }
      const refusal = refusalFor(error)
      return changes.map((change) => () => change.fail(refusal))
    }
  }

  #make(change: Waiting): () => void {
    const writtenBefore = this.#written.length
    const latestBefore = this.rows.latest
    try {
      // a transaction within the other one, so that this change can be undone alone
      return this.database.transaction(change.run)()
    } catch (error) {
      // on a full disk the whole commit fails: SQLite may have undone it already, or it is made again in the reserve
      if (!this.database.inTransaction || this.#mayUseReserve(change, error)) throw error
      this.#undo(writtenBefore, latestBefore)
      return () => change.fail(refusalFor(error))
    }
  }

  #mayUseReserve({ removes }: Waiting, error: unknown) {
    return removes && this.#reserve.canHelpAfter(error)
  }

  #undo(writtenBefore: number, latestBefore: number) {
    const undone = this.#written.splice(writtenBefore)
    if (undone.length === 0) return
    this.rows.latest = latestBefore
    this.rows.reset(undone)
    this.listener.undone(undone)
  }
}
