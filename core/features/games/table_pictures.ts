/** The pictures of a table whose game has a document. The starter's device sends them in parts. */
import { bool, decode, encode, list, text, type Value } from '../../../src/core_bridge/wire'
import { type BuilderDoc, decodeDoc, pieceImage } from '../../../src/games/model/documents'
import { field, growing } from '../../model/growing'
import type { Session } from '../../page/session'
import { gameShelfOf } from './game_shelf'

/** The game of a table. For built-in games `doc` is empty. */
export const StoredGame = growing({
  /** As the table's channel is. */
  encrypted: field(1, bool),
  doc: field(2, text),
  pictures: field(3, list(growing({ asset: field(1, text), digest: field(2, text) }))),
})
export type StoredGame = Value<typeof StoredGame>

/** Small enough that moves wait only shortly for a few of these parts, also on slow connections. */
const partBytes = 64 * 1024

export interface TablePictures {
  readonly doc: BuilderDoc | undefined
  /**
   * Replaces a reference to a piece by the digest of its picture and the cell in it. So a sheet with many cells is sent once.
   */
  withDigest(reference: string): string
  /** `parts` is 0 if this device doesn't have the picture. */
  part(picture: string, part: number): Promise<{ picture: string; part: number; parts: number; bytes: Uint8Array }>
}

export const tablePictures = (session: Session, { doc: stored, pictures }: StoredGame): TablePictures => {
  // each picture's bytes in the document are its digest, as text: the pictures themselves aren't needed to run the game
  const digests = new Map(pictures.map(({ asset, digest }) => [asset, encode(text, digest)]))
  const doc = stored ? decodeDoc(stored, digests) : undefined
  const makeDigestReference = (reference: string) => {
    const found = doc && pieceImage(doc, reference)
    if (!found) return reference
    const { bytes: digest, cols, rows, index } = found
    return `asset:${decode(text, digest)}/${cols}/${rows}/${index}`
  }
  /** By the reference to a piece. */
  const digestReferences = new Map<string, string>()
  const loaded = new Map<string, Uint8Array>()
  return {
    doc,
    withDigest(reference) {
      if (!doc || !reference.startsWith('piece:')) return reference
      const made = digestReferences.get(reference) ?? makeDigestReference(reference)
      digestReferences.set(reference, made)
      return made
    },
    async part(picture, part) {
      const isOurs = pictures.some(({ digest }) => digest === picture)
      const content = loaded.get(picture) ?? (isOurs && (await gameShelfOf(session).picture(picture)))
      if (!content) return { picture, part, parts: 0, bytes: new Uint8Array() }
      loaded.set(picture, content)
      const from = part * partBytes
      return {
        picture,
        part,
        parts: Math.ceil(content.length / partBytes),
        bytes: content.subarray(from, from + partBytes),
      }
    },
  }
}
