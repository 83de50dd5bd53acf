/** How pages store files and pictures on a node and get them back: in pieces, between which messages find their way. */
import { GifPage } from '../../src/core_bridge/core'
import { bool, bytes, named, nothing, text, u32 } from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { nodeOperation } from './node_operation'

/** Longer pieces hold up others, shorter ones are for slow lines. */
export const pieceLength = 128 * 1024

/** How much somebody gets who wants so much at most; an older page doesn't say. */
export const lengthOf = (most: number) => Math.min(most || pieceLength, pieceLength)

/** What sealing adds to a file. */
export const sealLength = 28

/**
 * Stores the next piece of a file that is to go with a message of a channel. The answer is how much of the file the node
 * has, from where it goes on: a broken upload too, and one whose last answer was lost is whole.
 */
export const storePiece = nodeOperation(
  1040,
  'storePiece',
  {
    communityId: field(1, text),
    channelId: field(2, text),
    fileId: field(3, text),
    size: field(4, u32),
    from: field(5, u32),
    piece: field(6, bytes),
  },
  u32,
)

export const noFile = 'That file is no longer there.'

export const Piece = growing({ size: field(1, u32), piece: field(2, bytes) })

/**
 * A file of a community, or an account's own picture, which lies under the account's id. With the message that shows it, it
 * must have come with that: in sealed channels the node can't see what a message names.
 */
export const readPiece = nodeOperation(
  1041,
  'readPiece',
  {
    communityId: field(1, text),
    fileId: field(2, text),
    from: field(3, u32),
    messageId: field(4, text),
    most: field(5, u32),
  },
  Piece,
)

/** Store one's own pictures under their ids, for whoever knows them from the person's profile; an empty one ends it. */
export const storeOwnPicture = {
  portrait: nodeOperation(1044, 'storePortrait', { picture: field(1, bytes) }, nothing),
  banner: nodeOperation(1045, 'storeBanner', { picture: field(1, bytes) }, nothing),
} as const

// What people search at the GIF service, and the GIFs themselves, go through their home node.

/** Whether GIFs can be searched at the node. */
export const offersGifs = nodeOperation(1094, 'offersGifs', {}, bool)

export const searchGifs = nodeOperation(
  1042,
  'searchGifs',
  { stickers: field(1, bool), query: field(2, text), page: field(3, u32) },
  named(GifPage),
)

export const readGif = nodeOperation(
  1043,
  'readGif',
  { address: field(1, text), from: field(2, u32), most: field(3, u32) },
  Piece,
)
