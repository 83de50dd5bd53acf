/**
 * Files on their way to the node. They are in memory until they are whole. What has come of one waits some minutes for the
 * rest: on a line that is cut again and again a large file arrives all the same.
 */
import type { SignedIn } from './connection'
import type { StoredFile } from './files'
import { minuteMs } from './rates'
import { demand } from './rules'

/** Of all files on their way. */
const mostBytes = 512 * 1024 ** 2
const keptMs = 10 * minuteMs

class Upload {
  readonly #pieces: Uint8Array[] = []
  received = 0
  heardAt = performance.now()

  constructor(
    readonly deviceId: string,
    /** The file as it was announced and allowed, whatever is said with later pieces. */
    readonly file: StoredFile,
  ) {}

  /** Takes the next piece; with the last one the file is there. */
  add(piece: Uint8Array) {
    const { size } = this.file
    demand(piece.length > 0 && this.received + piece.length <= size, 'bad file reference')
    this.#pieces.push(piece)
    this.received += piece.length
    this.heardAt = performance.now()
    return this.received === size ? Buffer.concat(this.#pieces) : undefined
  }
}

export class Uploads {
  #underWay: readonly Upload[] = []

  constructor() {
    setInterval(() => this.#forgetOld(), minuteMs).unref()
  }

  find({ deviceId }: SignedIn, fileId: string) {
    return this.#underWay.find((one) => one.deviceId === deviceId && one.file.id === fileId)
  }

  begin({ deviceId }: SignedIn, file: StoredFile) {
    const others = this.#underWay.filter((one) => one.deviceId !== deviceId)
    // a page sends one file after the other, and one more while it moves a community
    const own = this.#underWay.filter((one) => one.deviceId === deviceId && one.file.id !== file.id).slice(-1)
    this.#underWay = [...others, ...own]
    const held = this.#underWay.reduce((all, { received }) => all + received, 0)
    demand(held <= mostBytes, 'too many files at once')
    const upload = new Upload(deviceId, file)
    this.#underWay = [...this.#underWay, upload]
    return upload
  }

  end(upload: Upload) {
    this.#underWay = this.#underWay.filter((one) => one !== upload)
  }

  #forgetOld() {
    const now = performance.now()
    this.#underWay = this.#underWay.filter(({ heardAt }) => now - heardAt < keptMs)
  }
}
