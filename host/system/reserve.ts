/**
 * Some megabytes of the disk that a program keeps to give up: when the disk is full it can still start, and people can still
 * delete what fills it.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, rmSync, statfsSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const size = 8 * 1024 ** 2
const takenBackEveryMs = 60_000
/** Taken only where others are left as much again and more. */
const leftToOthers = 4 * size

/** What Node.js and SQLite call it; the last is what a database says that can't even be opened. */
const diskFullCodes = new Set<unknown>(['ENOSPC', 'EDQUOT', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE'])

export const isDiskFull = (error: unknown) => error instanceof Error && 'code' in error && diskFullCodes.has(error.code)

export class Reserve {
  readonly #file: string

  constructor(private readonly directory: string) {
    this.#file = join(directory, 'reserve')
  }

  /** Takes the room, or takes it back once there is enough again. */
  keep() {
    if (statSync(this.#file, { throwIfNoEntry: false })?.size === size) return
    if (this.#free > size + leftToOthers) this.#take(size)
  }

  /** Sees to it for as long as the program runs. */
  watch() {
    setInterval(() => this.keep(), takenBackEveryMs).unref()
  }

  /** Does what has to work on a full disk too. It is done a second time in the room of the reserve. */
  spend<T>(action: () => T): T {
    try {
      return action()
    } catch (error) {
      if (!this.helpsAfter(error)) throw error
      return this.lend(action)
    }
  }

  /** Whether something that failed may work in the room of the reserve. */
  helpsAfter(error: unknown) {
    return isDiskFull(error) && existsSync(this.#file)
  }

  /** Does something in the room of the reserve. What is left of it stays for the next time. */
  lend<T>(action: () => T): T {
    this.#giveUp()
    try {
      return action()
    } finally {
      this.#take(Math.min(size, this.#free))
    }
  }

  get #free() {
    const { bavail, bsize } = statfsSync(this.directory)
    return bavail * bsize
  }

  #take(bytes: number) {
    try {
      // random, because some disks keep what repeats in no room at all
      writeFileSync(this.#file, randomBytes(bytes), { mode: 0o600 })
    } catch {
      this.#giveUp() // others were quicker
    }
  }

  #giveUp() {
    rmSync(this.#file, { force: true })
  }
}
