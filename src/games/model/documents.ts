/** A game that somebody made in the builder: its pictures, the pieces cut from them, and the table it starts with. */
import type { GameAssetBytes } from '../../core_bridge/api/games'
import { filledText, flag, list, place, requiredText, shape, text, type Value, whole, word } from './json'
import { type GamePicture, imageOf, type Kind, objectList, wholePicture } from './objects'

const sentAsset = shape({
  id: requiredText,
  name: text(), // of its file
  width: whole(), // pixels
  height: whole(),
})
export type BuilderAsset = Value<typeof sentAsset> & { readonly bytes: Uint8Array }

/** A card sheet is cut into this many columns and rows at most. */
export const mostCuts = 20
export const mostCopies = 400
export const mostPlayers = 10

const BuilderPiece = shape({
  id: requiredText,
  kind: word(['board', 'cards', 'card', 'token', 'die', 'chips'], 'token'), // "cards" are cut from a sheet
  name: text(),
  asset: filledText,
  count: whole(1, 1, mostCopies),
  cols: whole(1, 1, mostCuts),
  rows: whole(1, 1, mostCuts),
  back: filledText, // the picture on the back of its cards
  shuffle: flag(true), // when a game starts
  faceDown: flag(true),
  dealEach: whole(0, 0, mostCopies),
  color: whole(0xff3a3f48),
  icon: text(),
})
export type BuilderPiece = Value<typeof BuilderPiece>
export type PieceKind = BuilderPiece['kind']

const SeatSpot = shape({ x: place, y: place, color: whole(0xff3ddc97) })

const parts = {
  id: text(), // empty until it was saved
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
  assets: list(sentAsset), // without their bytes, which travel beside the document
  bytes: { read: whole().read, write: () => undefined }, // size of its package, known to whoever stores it
})

export type BuilderDoc = Omit<Value<typeof SentDoc>, 'assets'> & { readonly assets: readonly BuilderAsset[] }

export const encodeDoc = SentDoc.write

/** A picture without bytes is left out; pieces that name it are drawn without one. */
export const decodeDoc = (sent: unknown, bytesById: ReadonlyMap<string, Uint8Array>): BuilderDoc => {
  const doc = SentDoc.read(sent)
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

/** The picture that "piece:" with a piece, a cell of its sheet or "#back" means in this game. */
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
  // copies of a single card have a number each, and one picture
  return { bytes: asset.bytes, cols, rows, index: cell % (cols * rows) }
}

/** The piece that an object shows. */
export const pieceOf = (doc: BuilderDoc, kind: Kind) => {
  const reference = (kind.t === 'deck' ? kind.back : imageOf(kind)) ?? ''
  const [id = ''] = reference.slice('piece:'.length).split('#')
  return reference.startsWith('piece:') ? findPiece(doc, id) : undefined
}

/** How a thing of the document lies on the table when a game starts: decks have their cards, shuffled only then. */
export const startingKind = (doc: BuilderDoc, kind: Kind): Kind => {
  const piece = pieceOf(doc, kind)
  if (!piece) return kind
  const { id, name, asset, count, color, faceDown } = piece
  if (kind.t === 'deck') {
    const cards = Array.from({ length: count }, (_, cell) => `piece:${id}#${cell}`)
    return { ...kind, cards, back: `piece:${id}#back`, up: !faceDown }
  }
  if (kind.t !== 'token') return kind
  // where a picture is missing, the piece's colour and the first letters of its name stand for it
  return { ...kind, color: asset ? kind.color : color, label: kind.label || name }
}
