/** The id of a person's picture follows from the person and the picture: the same on every node, and nobody can slip in another. */
import { idFromBytes } from './ids'
import { digest, joined } from './keys'

/** What a picture's id is the digest of. */
export const portraitText = (accountId: string, picture: Uint8Array) =>
  joined(new TextEncoder().encode(accountId), picture)

export const portraitId = async (accountId: string, picture: Uint8Array) =>
  idFromBytes(await digest(portraitText(accountId, picture)))

export const largestPortrait = 128 * 1024
