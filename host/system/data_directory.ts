/** Finds the folder with the person's data, and locks it: only one process may serve a folder. */
import { accessSync, constants, existsSync, mkdirSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { messageOf } from '../../src/core_bridge/native_core'
import { readFileIfThere, replaceFile } from './files'
import { openPrivately } from './private_database'
import { isDiskFull } from './reserve'
import { StartProblem } from './start_problem'

/** The system's folder for data of applications. */
const applicationSupport = () => {
  const { HOME = homedir(), XDG_DATA_HOME, APPDATA } = process.env
  if (process.platform === 'darwin') return join(HOME, 'Library/Application Support')
  if (process.platform === 'win32') return APPDATA ?? join(HOME, 'AppData/Roaming')
  return XDG_DATA_HOME || join(HOME, '.local/share')
}

/** Creates the folder that the setting names, or else the usual one, and checks that it can be written. */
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

/**
 * Locks the directory for this process until it ends. Returns false if another process has it. Node.js can't lock files, but
 * SQLite can: its lock on this empty database ends with the process, even after a crash.
 */
export const lockDirectory = (directory: string) => {
  const lock = openPrivately(lockFile(directory), { timeout: 1000 })
  try {
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    if (isBusy(error)) return false
    throw error
  }
  const deleteServingFile = () => rmSync(servingFile(directory), { force: true })
  deleteServingFile() // that of a process that crashed
  process.on('exit', () => {
    deleteServingFile()
    lock.close()
  })
  return true
}

const isLocked = (directory: string) => {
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

/** The process that serves a directory. It writes this into a file there while it runs. */
interface Serving {
  readonly pid: number
  readonly address: string
  /** The port on this machine. That of a public address may be another one. */
  readonly port: number
}

/**
 * The process that serves a directory, if there is one. The file alone proves nothing: after a crash, any program on this
 * machine can listen at the port that it names.
 */
export const servingProcess = (directory: string): Serving | undefined =>
  isLocked(directory) ? (JSON.parse(readFileIfThere(servingFile(directory)) ?? 'null') ?? undefined) : undefined

export const announceServing = (directory: string, address: string, port: number) => {
  const serving: Serving = { pid: process.pid, address, port }
  replaceFile(servingFile(directory), JSON.stringify(serving))
}
