/** How pages store files and pictures on a node and get them back: in pieces, between which messages find their way. */
import { GifPage } from '../../src/core_bridge/core'
import { remoteOperation } from '../../src/core_bridge/link'
import { bool, bytes, fields, nothing, text, u32 } from '../../src/core_bridge/wire'

export const pieceLength = 128 * 1024

/** What sealing adds to a file. */
export const sealLength = 28

/**
 * Stores the next piece of a file that is to go with a message of a channel. The answer is how much of the file the node
 * has: a broken upload begins anew, and one whose last answer was lost is whole.
 */
export const storePiece = remoteOperation(
  1040,
  'storePiece',
  { communityId: text, channelId: text, fileId: text, size: u32, from: u32, piece: bytes },
  u32,
)

export const Piece = fields({ size: u32, piece: bytes })

export const readPiece = remoteOperation(1041, 'readPiece', { fileId: text, from: u32 }, Piece)

/** Stores one's own picture under its id, for whoever knows it from the person's profile; an empty one ends it. */
export const storePortrait = remoteOperation(1044, 'storePortrait', { picture: bytes }, nothing)

/** What people search at the GIF service, and the GIFs themselves, go through their home node. */
export const searchGifs = remoteOperation(1042, 'searchGifs', { stickers: bool, query: text, page: u32 }, GifPage)

export const readGif = remoteOperation(1043, 'readGif', { address: text, from: u32 }, Piece)
