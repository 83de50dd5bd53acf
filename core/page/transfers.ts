/** Brings files to a node and gets them from there, piece by piece: messages find their way between the pieces. */

import { CoreError } from '../../src/core_bridge/native_core'
import type { Value } from '../../src/core_bridge/wire'
import { joined } from '../model/keys'
import { type Piece, pieceLength, storePiece } from '../protocol/file_operations'
import type { NodeClient } from './node_client'

const mostBytes = 16 * 1024 ** 2
const mostBeginnings = 5

/** The node takes one file at a time from each page. */
const uploading = new WeakMap<NodeClient, Promise<void>>()

interface Place {
  readonly communityId: string
  readonly channelId: string
}

const store = async (node: NodeClient, { communityId, channelId }: Place, fileId: string, content: Uint8Array) => {
  let beginnings = 0
  for (let from = 0; from < content.length; ) {
    if (from === 0 && ++beginnings > mostBeginnings) throw new CoreError('cut off')
    const piece = content.subarray(from, from + pieceLength)
    from = await node.call(storePiece, { communityId, channelId, fileId, size: content.length, from, piece })
  }
}

export const upload = (node: NodeClient, place: Place, fileId: string, content: Uint8Array) => {
  const done = (uploading.get(node) ?? Promise.resolve()).then(() => store(node, place, fileId, content))
  uploading.set(
    node,
    done.catch(() => {}),
  )
  return done
}

export const download = async (read: (from: number) => Promise<Value<typeof Piece>>) => {
  const pieces: Uint8Array[] = []
  let length = 0
  for (let whole = 1; length < whole; ) {
    const { size, piece } = await read(length)
    if (size > mostBytes) throw new CoreError('answer too large')
    if (piece.length === 0) throw new CoreError('cut off')
    pieces.push(piece)
    length += piece.length
    whole = size
  }
  return joined(...pieces)
}
