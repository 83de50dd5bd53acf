/**
 * Unfinished uploads. A file is in memory until it is complete. If the connection breaks, the received part is kept for some
 * minutes, so that a large file arrives also over a line that breaks again and again.
 */
import { sameBytes } from '../model/keys'
import { minuteMs } from '../model/times'
import { pieceLength } from '../protocol/file_operations'
import type { SignedIn } from './connection'
import type { StoredFile } from './files'
import { demand } from './rules'
import type { Share, Shares } from './shares'

const keptMs = 10 * minuteMs

class IncomingFile {
  readonly #pieces: Uint8Array[] = []
  received = 0
  lastPieceAt = performance.now()

  constructor(
    readonly deviceId: string,
    /** The file as it was described and allowed at the start. What later pieces say of it is ignored. */
    readonly file: StoredFile,
    readonly memory: Share,
  ) {}

  /** Whether an upload that starts again is the same file, and not another one with its id. */
  beginsWith(piece: Uint8Array) {
    const first = this.#pieces[0] ?? piece
    const length = Math.min(first.length, piece.length)
    return sameBytes(first.subarray(0, length), piece.subarray(0, length))
  }

  /** Adds the next piece. Returns the content when the file is complete. */
  add(piece: Uint8Array) {
    const { size } = this.file
    demand(piece.length > 0 && this.received + piece.length <= size, 'bad file reference')
    // joins short pieces: each takes some hundred bytes of memory beside its content
    const last = this.#pieces.at(-1)
    if (last && last.length < pieceLength) this.#pieces.splice(-1, 1, Buffer.concat([last, piece]))
    else this.#pieces.push(piece)
    this.received += piece.length
    demand(this.memory.resize(this.received), 'too many files at once')
    this.lastPieceAt = performance.now()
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
    const ofDevice = this.#underWay.filter(({ deviceId }) => deviceId === who.deviceId)
    // a page uploads one file after the other, and a second one beside it only while it moves a community
    const second = ofDevice.findLast((one) => one.file.id !== file.id)
    for (const one of ofDevice) if (one !== second) this.end(one)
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
    for (const upload of this.#underWay) if (now - upload.lastPieceAt >= keptMs) this.end(upload)
  }
}
