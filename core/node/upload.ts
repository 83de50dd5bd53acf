/** A file on its way to the node. It is in memory until it is whole: whatever cuts it off, nothing of it stays. */
import type { Connection } from './connection'
import type { StoredFile } from './files'
import { demand } from './rules'

/** Of all files on their way. */
const mostBytes = 512 * 1024 ** 2

export class Upload {
  readonly #pieces: Uint8Array[] = []
  received = 0

  /** The file as it was announced and allowed, whatever is said with later pieces. */
  constructor(readonly file: StoredFile) {}

  /** Takes the next piece; with the last one the file is there. */
  add(piece: Uint8Array) {
    const { size } = this.file
    demand(piece.length > 0 && this.received + piece.length <= size, 'bad file reference')
    this.#pieces.push(piece)
    this.received += piece.length
    return this.received === size ? Buffer.concat(this.#pieces) : undefined
  }
}

export const beginUpload = ({ uploads }: Connection, all: Iterable<Connection>, file: StoredFile) => {
  // a page sends one file after the other, and one more while it moves a community
  const [oldest = ''] = uploads.keys()
  if (uploads.size > 1) uploads.delete(oldest)
  let underWay = 0
  for (const connection of all) for (const { received } of connection.uploads.values()) underWay += received
  demand(underWay <= mostBytes, 'too many files at once')
  const upload = new Upload(file)
  uploads.set(file.id, upload)
  return upload
}
