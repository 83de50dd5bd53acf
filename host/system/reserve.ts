/**
 * A file of some megabytes that Velwyn deletes when the disk is full. In its room the programs can still start, and people can
 * still delete what fills the disk.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, rmSync, statfsSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const size = 8 * 1024 ** 2
const checkEveryMs = 60_000
/** The reserve is created only if this much room is left for other programs. */
const leftToOthers = 4 * size

/** The codes of Node.js and SQLite for a full disk. The last one comes when a database can't even be opened. */
const diskFullCodes = new Set<unknown>(['ENOSPC', 'EDQUOT', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE'])

export const isDiskFull = (error: unknown) => error instanceof Error && 'code' in error && diskFullCodes.has(error.code)

export class Reserve {
  readonly #file: string

  constructor(private readonly directory: string) {
    this.#file = join(directory, 'reserve')
  }

  /** Creates the reserve if it is missing or too small, and there is enough room. */
  restore() {
    if (statSync(this.#file, { throwIfNoEntry: false })?.size === size) return
    if (this.#free > size + leftToOthers) this.#fill(size)
  }

  /** Calls `restore` regularly for as long as the program runs. */
  watch() {
    setInterval(() => this.restore(), checkEveryMs).unref()
  }

  /**
   * Runs something that has to work on a full disk too. If it fails because the disk is full, it is run again in the room of
   * the reserve.
   */
  runAlsoWhenFull<T>(action: () => T): T {
    try {
      return action()
    } catch (error) {
      if (!this.canHelpAfter(error)) throw error
      return this.runInReserve(action)
    }
  }

  /** Whether an action that failed with this error may work in the room of the reserve. */
  canHelpAfter(error: unknown) {
    return isDiskFull(error) && existsSync(this.#file)
  }

  /** Runs something in the room of the reserve. The room that is left becomes the reserve again. */
  runInReserve<T>(action: () => T): T {
    this.#delete()
    try {
      return action()
    } finally {
      this.#fill(Math.min(size, this.#free))
    }
  }

  get #free() {
    const { bavail, bsize } = statfsSync(this.directory)
    return bavail * bsize
  }

  #fill(bytes: number) {
    try {
      // random, because some file systems store repeated bytes in almost no room
      writeFileSync(this.#file, randomBytes(bytes), { mode: 0o600 })
    } catch {
      this.#delete() // other programs have used the room in the meantime
    }
  }

  #delete() {
    rmSync(this.#file, { force: true })
  }
}
