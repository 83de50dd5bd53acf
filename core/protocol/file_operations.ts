/** How pages store files and pictures on a node and load them: in pieces, so that messages can pass in between. */
import { GifPage } from '../../src/core_bridge/core'
import { bool, bytes, named, nothing, text, u32 } from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { nodeOperation } from './node_operation'

/** The largest piece: a longer one would hold up other requests. Slow lines use shorter ones. */
export const pieceLength = 128 * 1024

/** The length of the next piece, if a page wants no more than `most` bytes. Earlier versions send 0, and get the largest. */
export const lengthOf = (most: number) => Math.min(most || pieceLength, pieceLength)

/** How many bytes sealing adds to a file. */
export const sealLength = 28

/**
 * Stores the next piece of a file for a message. Returns how much of the file the node has, so that the page can continue from
 * there, also after an interruption or a lost answer.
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
 * Loads a piece of a community's file. For an account's own picture, `communityId` is the account's id. With a `messageId`, the
 * node gives out the file only if it was stored for that message.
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
    /** The message's channel, because another one may have a message with the same id. Empty from earlier versions. */
    channelId: field(6, text),
  },
  Piece,
)

/** Store the account's own pictures. Others find them by the ids in its profile. An empty picture deletes the former one. */
export const storeOwnPicture = {
  portrait: nodeOperation(1044, 'storePortrait', { picture: field(1, bytes) }, nothing),
  banner: nodeOperation(1045, 'storeBanner', { picture: field(1, bytes) }, nothing),
} as const

// Pages search the GIF service, and load GIFs from it, through their home node.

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
