/**
 * The archive file of a data export, written piece by piece. It grows under a temporary name, and replaces the archive of the
 * same day only when it is complete.
 */
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { basename, dirname, isAbsolute } from 'node:path'
import { CoreError, messageOf } from '../src/core_bridge/native_core'
import { diskFull } from '../src/platform/host_operations'
import { isDiskFull } from './system/reserve'

/** Only files with such a name may be replaced. */
const archiveName = /^velwyn-export-\d{4}-\d\d-\d\d\.zip$/

interface Unfinished {
  readonly path: string
  readonly partial: string
  readonly file: number
}

export class Archive {
  #unfinished: Unfinished | undefined
  readonly #discardAtEnd = () => this.discard()

  /** Discards an unfinished archive and starts a new one, which is discarded if its page closes before `finish`. */
  begin(path: string, pageGone: AbortSignal) {
    this.discard()
    pageGone.addEventListener('abort', this.#discardAtEnd)
    process.on('exit', this.#discardAtEnd)
    this.#orDiscard(() => {
      if (!isAbsolute(path) || !archiveName.test(basename(path))) throw new Error(`not an archive: ${path}`)
      mkdirSync(dirname(path), { recursive: true })
      const partial = `${path}.${process.pid}.part`
      this.#unfinished = { path, partial, file: openSync(partial, 'w', 0o600) }
    })
  }

  append(content: Uint8Array) {
    this.#orDiscard(() => {
      const { file } = this.#current()
      for (let at = 0; at < content.length; ) at += writeSync(file, content, at)
    })
  }

  finish() {
    this.#orDiscard(() => {
      const { file, partial, path } = this.#current()
      fsyncSync(file)
      this.#unfinished = undefined
      process.off('exit', this.#discardAtEnd)
      closeSync(file)
      try {
        renameSync(partial, path)
      } catch (error) {
        rmSync(partial, { force: true })
        throw error
      }
    })
  }

  discard() {
    const unfinished = this.#unfinished
    this.#unfinished = undefined
    process.off('exit', this.#discardAtEnd)
    if (!unfinished) return
    closeSync(unfinished.file)
    rmSync(unfinished.partial, { force: true })
  }

  #current() {
    if (!this.#unfinished) throw new Error('no archive was begun')
    return this.#unfinished
  }

  /** Runs a step of the writing. If it fails, the archive is discarded. */
  #orDiscard(step: () => void) {
    try {
      step()
    } catch (error) {
      this.discard()
      throw new CoreError(isDiskFull(error) ? diskFull : `The file couldn't be saved: ${messageOf(error)}`)
    }
  }
}
