/** Where this person's data lies, and who serves it: one host a directory. */
import { accessSync, constants, existsSync, mkdirSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { messageOf } from '../../src/core_bridge/native_core'
import { readFileIfThere, replaceFile } from './files'
import { openPrivately } from './private_database'
import { isDiskFull } from './reserve'
import { StartProblem } from './start_problem'

/** The folder in which the operating system wants applications to keep what they need. */
const applicationSupport = () => {
  const { HOME = homedir(), XDG_DATA_HOME, APPDATA } = process.env
  if (process.platform === 'darwin') return join(HOME, 'Library/Application Support')
  if (process.platform === 'win32') return APPDATA ?? join(HOME, 'AppData/Roaming')
  return XDG_DATA_HOME || join(HOME, '.local/share')
}

/** A folder that somebody chose, or one among those of all applications. */
export const prepareDirectory = (setting: 'VELWYN_DATA_DIR' | 'VELWYN_NODE_DIR', usualName: string) => {
  const path = process.env[setting] || join(applicationSupport(), usualName)
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 })
    accessSync(path, constants.R_OK | constants.W_OK)
  } catch (error) {
    if (isDiskFull(error)) throw error
    throw new StartProblem(
      `Velwyn can't write to its data folder ${path} (${messageOf(error)}). Choose another one with ${setting}.`,
    )
  }
  return path
}

export const dataDirectory = () => prepareDirectory('VELWYN_DATA_DIR', 'velwyn')

const lockFile = (directory: string) => join(directory, 'lock')
const servingFile = (directory: string) => join(directory, 'serving.json')

const isBusy = (error: unknown) => error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY'

/** The directory is this process's until it ends; false when another one has it. */
export const takeDirectory = (directory: string) => {
  const lock = openPrivately(lockFile(directory), { timeout: 1000 })
  try {
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    if (isBusy(error)) return false
    throw error
  }
  // a process that crashed left its own
  const forget = () => rmSync(servingFile(directory), { force: true })
  forget()
  process.on('exit', () => {
    forget()
    lock.close()
  })
  return true
}

const isTaken = (directory: string) => {
  if (!existsSync(lockFile(directory))) return false
  const lock = new Database(lockFile(directory), { readonly: true, timeout: 0 })
  try {
    lock.prepare('SELECT 1 FROM sqlite_master').get()
    return false
  } catch (error) {
    return isBusy(error)
  } finally {
    lock.close()
  }
}

/** Who serves a directory, written beside its data while they run. */
interface Serving {
  readonly pid: number
  readonly address: string
  /** On this machine, whatever the address is. */
  readonly port: number
}

/** Only whoever has the directory counts: anybody on this machine may listen at the port of one that crashed. */
export const whoServes = (directory: string): Serving | undefined =>
  isTaken(directory) ? (JSON.parse(readFileIfThere(servingFile(directory)) ?? 'null') ?? undefined) : undefined

export const announceServing = (directory: string, address: string, port: number) => {
  const serving: Serving = { pid: process.pid, address, port }
  replaceFile(servingFile(directory), JSON.stringify(serving))
}
