/**
 * What people show of themselves as pictures: a portrait, and a banner across their card. A picture's id follows from the
 * person and the picture: the same on every node, and nobody can slip in another.
 */
import { idFromBytes } from './ids'
import { digest, joined } from './keys'

export const ownPictures = ['portrait', 'banner'] as const
export type OwnPicture = (typeof ownPictures)[number]

/** What a picture's id is the digest of. The same picture may be both. */
export const ownPictureText = (of: OwnPicture, accountId: string, picture: Uint8Array) =>
  joined(new TextEncoder().encode(of === 'portrait' ? accountId : `${accountId} ${of}`), picture)

export const ownPictureId = async (of: OwnPicture, accountId: string, picture: Uint8Array) =>
  idFromBytes(await digest(ownPictureText(of, accountId, picture)))

export const largestOwnPicture = { portrait: 128 * 1024, banner: 256 * 1024 } as const
