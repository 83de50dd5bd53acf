/** Saves files that people get from others, or opens them with the system's program for them. */
import { spawn } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import { CoreError, messageOf } from '../src/core_bridge/native_core'
import { isHarmlessToOpen, safeFileName, splitFileName } from '../src/platform/file_name'

const mostCopies = 1000

/** Writes a new file under the first free name, whole or not at all. */
const writeNew = (directory: string, wanted: string, content: Uint8Array) => {
  const { stem, ending } = splitFileName(safeFileName(wanted))
  for (let i = 1; i <= mostCopies; i++) {
    const path = join(directory, i === 1 ? stem + ending : `${stem} (${i})${ending}`)
    try {
      writeFileSync(path, content, { flag: 'wx' })
      return path
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue
      rmSync(path, { force: true })
      throw error
    }
  }
  throw new Error(`${stem}${ending} is there ${mostCopies} times`)
}

export const saveFile = (directory: string, name: string, content: Uint8Array) => {
  try {
    if (!isAbsolute(directory)) throw new Error(`not a whole path: ${directory}`)
    mkdirSync(directory, { recursive: true })
    return writeNew(directory, name, content)
  } catch (error) {
    throw new CoreError(`The file couldn't be saved: ${messageOf(error)}`)
  }
}

const openers: Readonly<Partial<Record<NodeJS.Platform, readonly string[]>>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

/** If the opener hasn't failed after this time, it has found a program. */
const failureMs = 1500

/** Opens a path or web address with the system's program for it, without a shell. Resolves with false if that fails. */
export const openWithSystem = (target: string) => {
  const [program = 'xdg-open', ...args] = openers[process.platform] ?? []
  return new Promise<boolean>((resolve) => {
    const opener = spawn(program, [...args, target], { detached: true, stdio: 'ignore' })
    opener.on('error', () => resolve(false))
    opener.on('exit', (code) => resolve(code === 0))
    setTimeout(resolve, failureMs, true).unref()
    opener.unref()
  })
}

/**
 * Opens files with other programs. These may read a file at any time, so it stays on the disk, unencrypted, until the host
 * ends.
 */
export class OpenedFiles {
  readonly #folder: string
  #erasesAtExit = false

  constructor(dataDirectory: string) {
    this.#folder = join(dataDirectory, 'opened')
    this.#erase()
  }

  async open(name: string, content: Uint8Array) {
    if (!isHarmlessToOpen(name)) throw new CoreError('Save this file to open it.')
    if (!this.#erasesAtExit) process.on('exit', () => this.#erase())
    this.#erasesAtExit = true
    let path: string
    try {
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
      path = writeNew(this.#folder, name, content)
    } catch (error) {
      throw new CoreError(`The file couldn't be opened: ${messageOf(error)}`)
    }
    if (!(await openWithSystem(path))) throw new CoreError('No program on this computer opens this file.')
  }

  #erase() {
    try {
      rmSync(this.#folder, { recursive: true, force: true })
    } catch {
      // on Windows a file can't be deleted while a program has it open; the next start tries again
    }
  }
}
