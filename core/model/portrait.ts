/**
 * The pictures that people show of themselves: a portrait, and a banner across their card. A picture's id is a digest of the
 * person's id and the picture. So it is the same on every node, and no node can send another picture instead.
 */
import { idFromBytes } from './ids'
import { digest, joined } from './keys'

export const ownPictures = ['portrait', 'banner'] as const
export type OwnPicture = (typeof ownPictures)[number]

/** The bytes whose digest is a picture's id. A banner has a mark, because the same picture may be used for both. */
export const ownPictureText = (of: OwnPicture, accountId: string, picture: Uint8Array) =>
  joined(new TextEncoder().encode(of === 'portrait' ? accountId : `${accountId} ${of}`), picture)

export const ownPictureId = async (of: OwnPicture, accountId: string, picture: Uint8Array) =>
  idFromBytes(await digest(ownPictureText(of, accountId, picture)))

/** In bytes. */
export const largestOwnPicture = { portrait: 128 * 1024, banner: 256 * 1024 } as const
