/**
 * Uploads files to a node and downloads them, in pieces, so that messages aren't held up by a large file. An upload that was
 * interrupted continues where it stopped.
 */

import { CoreError } from '../../src/core_bridge/native_core'
import type { Value } from '../../src/core_bridge/wire'
import { joined } from '../model/keys'
import { type Piece, pieceLength, storePiece } from '../protocol/file_operations'
import type { NodeClient } from './node_client'

/** More than any file or GIF has: an altered node could send pieces until the memory is full. */
const mostDownloadBytes = 16 * 1024 ** 2
const mostSetbacks = 5

const shortestPiece = 4 * 1024
/** Pieces are as large as the line carries in this time, so that even a slow one doesn't seem dead. */
const pieceMs = 500

/** The size of the next piece, adapted to the speed of the line. */
export class PieceSize {
  length = 2 * shortestPiece

  async measure<T>(send: (length: number) => Promise<T>) {
    const start = performance.now()
    const answer = await send(this.length)
    const fitting = (this.length * pieceMs) / (performance.now() - start)
    this.length = Math.round(Math.min(Math.max(fitting, shortestPiece), this.length * 2, pieceLength))
    return answer
  }
}

interface UploadTarget {
  readonly communityId: string
  readonly channelId: string
}

/** The uploads to each node: one file at a time. */
const uploading = new WeakMap<NodeClient, Promise<unknown>>()

const inTurn = (node: NodeClient, work: () => Promise<void>) => {
  const done = (uploading.get(node) ?? Promise.resolve()).then(work)
  uploading.set(
    node,
    done.catch(() => {}),
  )
  return done
}

export class Upload {
  /** How many bytes the node has, as far as is known. */
  #at = 0

  constructor(
    private readonly fileId: string,
    private readonly sealed: Uint8Array,
  ) {}

  async bring(node: NodeClient, target: UploadTarget) {
    // an empty piece asks whether the node still has the whole file
    const isThere = this.#at === this.sealed.length && (await this.#sendPiece(node, target, 0))
    if (!isThere) await inTurn(node, () => this.#sendRest(node, target))
  }

  async #sendRest(node: NodeClient, target: UploadTarget) {
    const pace = new PieceSize()
    for (let setbacks = 0; ; ) {
      const before = this.#at
      if (await pace.measure((length) => this.#sendPiece(node, target, length))) return
      if (this.#at <= before && ++setbacks > mostSetbacks) throw new CoreError('cut off')
    }
  }

  /** Sends a piece. True if the node then has the whole file. */
  async #sendPiece(node: NodeClient, { communityId, channelId }: UploadTarget, length: number) {
    const { fileId, sealed } = this
    const from = this.#at
    const piece = sealed.subarray(from, from + length)
    this.#at = await node.call(storePiece, { communityId, channelId, fileId, size: sealed.length, from, piece })
    return this.#at >= sealed.length
  }
}

/** `read` gets a piece that begins at `from` and has `most` bytes at most. */
export const download = async (read: (from: number, most: number) => Promise<Value<typeof Piece>>) => {
  const pieces: Uint8Array[] = []
  const pace = new PieceSize()
  let length = 0
  for (let isWhole = false; !isWhole; ) {
    const from = length
    const { size, piece } = await pace.measure((most) => read(from, most))
    if (size > mostDownloadBytes) throw new CoreError('answer too large')
    if (piece.length === 0) throw new CoreError('cut off')
    pieces.push(piece)
    length += piece.length
    isWhole = length >= size
  }
  return joined(...pieces)
}
