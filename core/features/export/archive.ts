/** Writes a ZIP archive piece by piece through the host, so that memory never holds much of it. */
import { Zip, ZipDeflate, ZipPassThrough } from 'fflate'
import { safeFileName, splitFileName } from '../../../src/platform/file_name'
import { appendToArchive, beginArchive, discardArchive, finishArchive } from '../../../src/platform/host_operations'
import { joined } from '../../model/keys'
import type { CallHost } from '../../page/store'

const utf8 = new TextEncoder()

export class ZipExport {
  readonly #taken = new Set<string>()
  #waiting: Uint8Array[] = []
  readonly #zip = new Zip((error, piece) => {
    if (error) throw error
    this.#waiting.push(piece)
  })

  private constructor(private readonly host: CallHost) {}

  /** Creates an archive at `path` and has `write` fill it. If that fails, the file is deleted. */
  static async write(host: CallHost, path: string, write: (archive: ZipExport) => Promise<void>) {
    await host(beginArchive, { path })
    const archive = new ZipExport(host)
    try {
      await write(archive)
      archive.#zip.end()
      await archive.#flush()
    } catch (error) {
      await host(discardArchive, {})
      throw error
    }
    await host(finishArchive, {})
  }

  /** A path that is still free in the archive, with names that are valid on every system. */
  uniquePath(...parts: readonly string[]) {
    const safe = parts.map((part) => safeFileName(part.replaceAll('/', ' '))).join('/')
    const { stem, ending } = splitFileName(safe)
    let path = safe
    // some systems don't distinguish capital and small letters
    for (let number = 2; this.#taken.has(path.toLowerCase()); number++) path = `${stem} (${number})${ending}`
    this.#taken.add(path.toLowerCase())
    return path
  }

  async addText(path: string, text: string) {
    const file = new ZipDeflate(path)
    this.#zip.add(file)
    file.push(utf8.encode(text), true)
    await this.#flush()
  }

  /** Adds a file uncompressed: pictures and sound are compressed already. */
  async addFile(path: string, content: Uint8Array) {
    const file = new ZipPassThrough(path)
    this.#zip.add(file)
    file.push(content, true)
    await this.#flush()
  }

  async #flush() {
    const content = joined(...this.#waiting)
    this.#waiting = []
    if (content.length > 0) await this.host(appendToArchive, { content })
  }
}
