/**
 * A game that somebody made in the builder: its pictures, the pieces cut from them, and the objects on its table at the start.
 */
import type { GameAssetBytes } from '../../core_bridge/api/games'
import {
  coordinate,
  filledText,
  flag,
  fromJson,
  list,
  requiredText,
  shape,
  text,
  type Value,
  whole,
  word,
} from './json'
import { type GamePicture, imageOf, type Kind, objectList, wholePicture } from './objects'

const sentAsset = shape({
  id: requiredText,
  name: text(), // of the picture's file
  width: whole(), // pixels
  height: whole(),
})
export type BuilderAsset = Value<typeof sentAsset> & { readonly bytes: Uint8Array }

/** The most columns, and the most rows, that a card sheet can be cut into. */
export const mostCuts = 20
export const mostCopies = 400
export const mostPlayers = 10

const BuilderPiece = shape({
  id: requiredText,
  kind: word(['board', 'cards', 'card', 'token', 'die', 'chips'], 'token'), // "cards" are cut from a sheet
  name: text(),
  asset: filledText,
  count: whole(1, 1, mostCopies), // default, least and most
  cols: whole(1, 1, mostCuts),
  rows: whole(1, 1, mostCuts),
  back: filledText, // the picture on the back of its cards
  shuffle: flag(true), // when a game starts
  faceDown: flag(true),
  dealEach: whole(0, 0, mostCopies), // cards that each player gets at the start
  color: whole(0xff3a3f48),
  icon: text(),
})
export type BuilderPiece = Value<typeof BuilderPiece>
export type PieceKind = BuilderPiece['kind']

const SeatSpot = shape({ x: coordinate, y: coordinate, color: whole(0xff3ddc97) })

const parts = {
  id: text(), // empty until it is saved for the first time
  name: text(),
  author: text(),
  description: text(),
  minPlayers: whole(2, 1, mostPlayers),
  maxPlayers: whole(4, 1, mostPlayers),
  pieces: list(BuilderPiece),
  objects: objectList,
  seats: list(SeatSpot),
}
const SentDoc = shape({
  ...parts,
  assets: list(sentAsset), // without their bytes, which are sent beside the document
  bytes: { read: whole().read, write: () => undefined }, // size of its package; the core sends it, and never reads it
})

export type BuilderDoc = Omit<Value<typeof SentDoc>, 'assets'> & { readonly assets: readonly BuilderAsset[] }

export const encodeDoc = SentDoc.write

/** Leaves out pictures whose bytes are missing. Pieces that use them are drawn without a picture. */
export const decodeDoc = (json: string, bytesById: ReadonlyMap<string, Uint8Array>): BuilderDoc => {
  const doc = fromJson(SentDoc, json)
  const assets = doc.assets.flatMap((asset) => {
    const bytes = bytesById.get(asset.id)
    return bytes ? [{ ...asset, bytes }] : []
  })
  return { ...doc, assets }
}

export const assetBytes = ({ assets }: BuilderDoc): readonly GameAssetBytes[] =>
  assets.map(({ id, bytes }) => ({ name: id, bytes }))

export const findAsset = ({ assets }: BuilderDoc, id: string | undefined) =>
  id === undefined ? undefined : assets.find((asset) => asset.id === id)

const findPiece = ({ pieces }: BuilderDoc, id: string) => pieces.find((piece) => piece.id === id)

export const emptyDoc: BuilderDoc = {
  id: '',
  name: '',
  author: '',
  description: '',
  minPlayers: 2,
  maxPlayers: 4,
  assets: [],
  pieces: [],
  objects: [],
  seats: [
    { x: 200, y: 600, color: 0xff3ddc97 },
    { x: 400, y: 600, color: 0xff6c9cff },
  ],
  bytes: 0,
}

/** The picture for a reference: "piece:" and the piece's id, then possibly "#" and a cell of its sheet, or "#back". */
export const pieceImage = (doc: BuilderDoc, reference: string): GamePicture | undefined => {
  if (!reference.startsWith('piece:')) return undefined
  const [id = '', ...rest] = reference.slice('piece:'.length).split('#')
  const part = rest.length > 0 ? rest.join('#') : undefined
  const piece = findPiece(doc, id)
  if (!piece) return undefined
  const asset = findAsset(doc, part === 'back' ? piece.back : piece.asset)
  if (!asset) return undefined
  if (part === undefined || part === 'back') return wholePicture(asset.bytes)
  const { cols, rows } = piece
  const cell = /^\d{1,9}$/.test(part) ? Number(part) : 0
  // copies of a single card are numbered, but share one picture
  return { bytes: asset.bytes, cols, rows, index: cell % (cols * rows) }
}

/** The piece that an object was made from. */
export const pieceOf = (doc: BuilderDoc, kind: Kind) => {
  const reference = (kind.t === 'deck' ? kind.back : imageOf(kind)) ?? ''
  const [id = ''] = reference.slice('piece:'.length).split('#')
  return reference.startsWith('piece:') ? findPiece(doc, id) : undefined
}

/** What an object becomes when a game starts. In a document decks are empty; here they get their cards. */
export const startingKind = (doc: BuilderDoc, kind: Kind): Kind => {
  const piece = pieceOf(doc, kind)
  if (!piece) return kind
  const { id, name, asset, count, color, faceDown } = piece
  if (kind.t === 'deck') {
    const cards = Array.from({ length: count }, (_, cell) => `piece:${id}#${cell}`)
    return { ...kind, cards, back: `piece:${id}#back`, up: !faceDown }
  }
  if (kind.t !== 'token') return kind
  // without a picture, a token shows the piece's colour and the first letters of its name
  return { ...kind, color: asset ? kind.color : color, label: kind.label || name }
}
