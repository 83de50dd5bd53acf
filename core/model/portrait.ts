/** The id of a person's picture follows from the person and the picture: the same on every node, and nobody can slip in another. */
import { idFromBytes } from './ids'
import { digest, joined } from './keys'

export const portraitId = async (accountId: string, picture: Uint8Array) =>
  idFromBytes(await digest(joined(new TextEncoder().encode(accountId), picture)))

export const largestPortrait = 128 * 1024
