/**
 * Files on their way to the node. They are in memory until they are whole. What has come of one waits some minutes for the
 * rest: on a line that is cut again and again a large file arrives all the same.
 */
import { sameBytes } from '../model/keys'
import { minuteMs } from '../model/times'
import type { SignedIn } from './connection'
import type { StoredFile } from './files'
import { demand } from './rules'
import type { Share, Shares } from './shares'

const keptMs = 10 * minuteMs

class IncomingFile {
  readonly #pieces: Uint8Array[] = []
  received = 0
  heardAt = performance.now()

  constructor(
    readonly deviceId: string,
    /** The file as it was announced and allowed, whatever is said with later pieces. */
    readonly file: StoredFile,
    readonly memory: Share,
  ) {}

  /** Whether what somebody brings from its beginning is this file, and not another under its id. */
  beginsWith(piece: Uint8Array) {
    const first = this.#pieces[0] ?? piece
    const length = Math.min(first.length, piece.length)
    return sameBytes(first.subarray(0, length), piece.subarray(0, length))
  }

  /** Takes the next piece; with the last one the file is there. */
  add(piece: Uint8Array) {
    const { size } = this.file
    demand(piece.length > 0 && this.received + piece.length <= size, 'bad file reference')
    this.#pieces.push(piece)
    this.received += piece.length
    demand(this.memory.resize(this.received), 'too many files at once')
    this.heardAt = performance.now()
    return this.received === size ? Buffer.concat(this.#pieces) : undefined
  }
}

export class Uploads {
  #underWay: readonly IncomingFile[] = []

  constructor(private readonly memory: Shares) {
    setInterval(() => this.#forgetOld(), minuteMs).unref()
  }

  find({ deviceId }: SignedIn, fileId: string) {
    return this.#underWay.find((one) => one.deviceId === deviceId && one.file.id === fileId)
  }

  begin(who: SignedIn, file: StoredFile) {
    const own = this.#underWay.filter(({ deviceId }) => deviceId === who.deviceId)
    const others = own.filter((one) => one.file.id !== file.id)
    // a page sends one file after the other, and one more while it moves a community
    for (const one of own) if (one !== others.at(-1)) this.end(one)
    const upload: IncomingFile = new IncomingFile(
      who.deviceId,
      file,
      this.memory.share(who, () => this.end(upload)),
    )
    this.#underWay = [...this.#underWay, upload]
    return upload
  }

  end(upload: IncomingFile) {
    upload.memory.resize(0)
    this.#underWay = this.#underWay.filter((one) => one !== upload)
  }

  #forgetOld() {
    const now = performance.now()
    for (const upload of this.#underWay) if (now - upload.heardAt >= keptMs) this.end(upload)
  }
}
