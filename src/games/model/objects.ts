/**
 * The objects on free tables: cards, decks, hands, dice and pieces. A card is a text: "card:" with a rank of "23456789TJQKA"
 * and a suit of "CDHS", "card:JK" for a joker, "card:back" for a card that lies face down. It can also name a picture: "asset:"
 * with the id of one that the core stores, or "piece:" with the id of a piece of the game, then "#" and a cell of its sheet, or
 * "#back".
 */
import { CoreError } from '../../core_bridge/native_core'
import {
  converted,
  coordinate,
  extent,
  type Form,
  flag,
  ifObject,
  list,
  notSent,
  optional,
  setOf,
  shape,
  tagged,
  text,
  type Value,
  whole,
  word,
} from './json'

/** Cards that the person may not see are undefined. */
export const cardList = list(optional(text()))

/** The most cells of one board, and of all boards of a table together. Fog has the same limits. */
const mostCells = 10_000
const mostCellsTogether = 4 * mostCells
export const cellSet = setOf(whole(0, 0, mostCells - 1), mostCells)

const gridMembers = shape({
  hex: flag(), // hexagonal cells; otherwise square ones
  cell: extent(50),
  cols: whole(1, 1, mostCells),
  rows: whole(1, 1, mostCells),
})
export type Grid = Value<typeof gridMembers>

const Grid: Form<Grid> = {
  read(value) {
    const grid = gridMembers.read(value)
    if (grid.cols * grid.rows > mostCells) throw new CoreError('too large')
    return grid
  },
  write: gridMembers.write,
}

const ZoneRule = tagged(
  {
    snap: shape({ step: extent(10) }), // pieces snap to a grid
    pile: shape({ deck: whole() }), // cards that are dropped here go onto a deck
    area: shape({}),
  },
  'area',
)

export const tokenColor = 0xff6c5ce7

const kinds = {
  card: shape({ face: optional(text()), back: text('card:back'), up: flag() }), // `up`: the face is visible
  deck: shape({ cards: cardList, back: text('card:back'), up: flag() }), // the last card is the top one
  hand: shape({ owner: whole(), cards: cardList, shown: flag() }), // of a seat; everybody sees its cards if `shown`
  token: shape({
    image: text(),
    size: extent(40),
    label: text(), // drawn on the token if it has no picture
    color: whole(tokenColor, 0, 0xffffffff),
    disc: notSent(true), // round; only monsters are squares, and role-play tables are never sent
  }),
  board: shape({ image: text(), w: extent(), h: extent(), grid: ifObject(Grid) }),
  die: shape({ sides: whole(6, 2, 1000), value: whole(1) }),
  chips: shape({ amount: whole(), owner: optional(whole()) }), // `owner` is a seat
  counter: shape({ value: whole(), label: text() }),
  zone: shape({
    w: extent(),
    h: extent(),
    label: text(),
    rule: { read: (value: unknown) => ZoneRule.read(value ?? {}), write: ZoneRule.write },
  }),
  fog: shape({ board: whole(), hidden: cellSet }), // hidden cells of that board
  note: shape({ text: text() }),
}

const Kind = tagged(kinds, 'note')
/** What an object is; `t` names its kind. */
export type Kind = Value<typeof Kind>
type KindOf<Tag> = Extract<Kind, { t: Tag }>
export type DeckKind = KindOf<'deck'>
export type HandKind = KindOf<'hand'>
export type TokenKind = KindOf<'token'>
export type BoardKind = KindOf<'board'>
export type CounterKind = KindOf<'counter'>

/** Only the game master sees objects on the layer "gm". */
export const Layer = word(['all', 'gm'], 'all')
export type Layer = Value<typeof Layer>

/** An object on a table. It never changes, but is replaced by a changed copy: `{ ...object, x }`. */
export const Obj = shape({
  id: whole(),
  x: coordinate, // of its centre
  y: coordinate,
  rot: whole(), // degrees, around its centre
  z: whole(), // objects with a higher one lie on top
  locked: flag(),
  layer: Layer,
  kind: Kind,
})
export type Obj = Value<typeof Obj>

const objects = list(Obj)
const cellsOf = ({ kind }: Obj) => {
  if (kind.t === 'fog') return kind.hidden.size
  return kind.t === 'board' && kind.grid ? kind.grid.cols * kind.grid.rows : 0
}

/** Refuses boards and fog with too many cells together. Each cell is drawn, so they would make the page hang. */
export const objectList: typeof objects = {
  read(value) {
    const found = objects.read(value)
    for (const t of ['board', 'fog']) {
      const cells = found.reduce((sum, object) => (object.kind.t === t ? sum + cellsOf(object) : sum), 0)
      if (cells > mostCellsTogether) throw new CoreError('too large')
    }
    return found
  },
  write: objects.write,
}

/** By id, in the order in which the objects came to the table. */
export const objectMap = converted(
  objectList,
  (objects): ReadonlyMap<number, Obj> => new Map(objects.map((object) => [object.id, object])),
  (objects) => [...objects.values()],
)

export type ObjOf<Tag> = Obj & { readonly kind: KindOf<Tag> }
export const isKind = <Tag extends Kind['t']>(object: Obj | undefined, tag: Tag): object is ObjOf<Tag> =>
  object?.kind.t === tag

/** So many that the `z-index` of the highest level is still below its limit of 2³¹. */
const zInLevel = 2 ** 29

/** The object's `z-index`. Boards come lowest, then zones, so that everything on them can be reached. */
export const zIndexOf = ({ z, kind }: Obj) => {
  const level = kind.t === 'board' ? 0 : kind.t === 'zone' ? 1 : 2
  return level * zInLevel + Math.min(Math.max(z, 0), zInLevel - 1)
}

/** The card or picture that an object shows. */
export const imageOf = (kind: Kind): string | undefined => {
  switch (kind.t) {
    case 'card':
      return kind.up ? kind.face : kind.back
    case 'deck':
      return kind.up ? kind.cards.at(-1) : kind.back
    case 'token':
    case 'board':
      return kind.image
    default:
      return undefined
  }
}

/** A picture. If it is a sheet of several, `index` is the cell to show. */
export interface GamePicture {
  readonly bytes: Uint8Array
  readonly cols: number
  readonly rows: number
  readonly index: number
}

export const wholePicture = (bytes: Uint8Array): GamePicture => ({ bytes, cols: 1, rows: 1, index: 0 })
