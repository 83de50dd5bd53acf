/** Where this person's data lies, and who serves it: one host a directory. */
import { accessSync, constants, mkdirSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '../../src/core_bridge/native_core'
import { readFileIfThere, replaceFile } from './files'
import { StartProblem } from './start_problem'

/** The folder in which the operating system wants applications to keep what they need. */
export const applicationSupport = () => {
  const { HOME = homedir(), XDG_DATA_HOME, APPDATA } = process.env
  if (process.platform === 'darwin') return join(HOME, 'Library/Application Support')
  if (process.platform === 'win32') return APPDATA ?? join(HOME, 'AppData/Roaming')
  return XDG_DATA_HOME || join(HOME, '.local/share')
}

export const prepareDirectory = (path: string) => {
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 })
    accessSync(path, constants.R_OK | constants.W_OK)
  } catch (error) {
    throw new StartProblem(
      `Velwyn can't write to its data folder ${path} (${messageOf(error)}). Choose another one with VELWYN_DATA_DIR.`,
    )
  }
  return path
}

export const dataDirectory = () => prepareDirectory(process.env.VELWYN_DATA_DIR || join(applicationSupport(), 'velwyn'))

/** Who serves a directory, written beside its data while they run. */
interface Serving {
  readonly pid: number
  readonly address: string
  /** On this machine, whatever the address is. */
  readonly port: number
}

const runs = (pid: number) => {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // a process of somebody else can't be signalled but is there
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

const servingFile = (directory: string) => join(directory, 'serving.json')

export const whoServes = (directory: string): Serving | undefined => {
  try {
    const serving = JSON.parse(readFileIfThere(servingFile(directory)) ?? 'null') as Serving | null
    return serving && runs(serving.pid) ? serving : undefined
  } catch {
    return undefined // a half-written file was left by a process that is gone
  }
}

const answers = (port: number) =>
  new Promise<boolean>((resolve) => {
    const call = connect(port, '127.0.0.1', () => {
      call.destroy()
      resolve(true)
    })
    call.on('error', () => resolve(false))
  })

/** The same, but not a program that got the number of one that crashed. */
export const whoAnswers = async (directory: string) => {
  const serving = whoServes(directory)
  return serving && (await answers(serving.port)) ? serving : undefined
}

export const announceServing = (directory: string, address: string, port: number) => {
  const serving: Serving = { pid: process.pid, address, port }
  replaceFile(servingFile(directory), JSON.stringify(serving))
  process.on('exit', () => {
    if (whoServes(directory)?.pid === process.pid) rmSync(servingFile(directory), { force: true })
  })
}
