/** The kinds of games, the built-in games, and the rooms and tables where people play. */
import { filledText, flag, fromJson, list, requiredText, shape, text, type Value, whole, word } from './json'

/** The names of the kinds of tables in JSON and in the arguments of windows. */
const wireNames = {
  holdem: 'holdem',
  omaha: 'omaha',
  chess: 'chess',
  checkers: 'checkers',
  backgammon: 'backgammon',
  crazyEights: 'crazy_eights',
  freeCards: 'free_cards',
  freeDice: 'free_dice',
  dnd: 'dnd',
  custom: 'custom',
} as const

export type GameKind = keyof typeof wireNames
const kinds = Object.keys(wireNames) as GameKind[]

/** A kind that this version doesn't know is played as a custom table. */
export const kindFromWire = (name: string): GameKind => kinds.find((kind) => wireNames[kind] === name) ?? 'custom'
export const kindToWire = (kind: GameKind): string => wireNames[kind]

export const kindForm = {
  read: (value: unknown) => kindFromWire(text('custom').read(value)),
  write: kindToWire,
}

/** The games room of a voice channel. */
export interface RoomKey {
  readonly community: string
  readonly channel: string
}

export interface TableKey {
  readonly id: number
  readonly room: RoomKey
}

/** Keys for maps, since two objects for the same room or table aren't equal. */
export const roomText = ({ community, channel }: RoomKey) => `${community}:${channel}`
export const tableText = ({ id, room }: TableKey) => `${roomText(room)}:${id}`

export const mostSeats = 100

export const GameInfo = shape({
  id: requiredText,
  name: text(),
  kind: kindForm,
  category: word(['cards', 'board', 'rpg'], 'board'), // its tab in the start dialog; games of "rpg" aren't offered there
  minPlayers: whole(1, 1, mostSeats), // default, least and most
  maxPlayers: whole(2, 1, mostSeats),
  bytes: whole(), // size of its package; 0 when unknown
  sharedBy: filledText, // the name of its maker, if it was imported
  mine: flag(), // made on this device
  icon: text(), // "castle", "puzzle" or "dragon"; if empty, the kind decides
})
export type GameInfo = Value<typeof GameInfo>
export type GameCategory = GameInfo['category']

const builtIn = (id: string, name: string, kind: GameKind, category: GameCategory, least: number, most: number) => ({
  id,
  name,
  kind,
  category,
  minPlayers: least,
  maxPlayers: most,
  bytes: 0,
  mine: false,
  icon: '',
})

/** The games that everybody has, in the order of the start dialog. */
export const builtInGames: readonly GameInfo[] = [
  builtIn('holdem', "Texas Hold'em", 'holdem', 'cards', 2, 10),
  builtIn('omaha', 'Omaha', 'omaha', 'cards', 2, 10),
  builtIn('chess', 'Chess', 'chess', 'board', 2, 2),
  builtIn('checkers', 'Checkers', 'checkers', 'board', 2, 2),
  builtIn('backgammon', 'Backgammon', 'backgammon', 'board', 2, 2),
  builtIn('crazy_eights', 'Crazy Eights', 'crazyEights', 'cards', 2, 7),
  builtIn('free_cards', 'Deck of cards', 'freeCards', 'cards', 1, 10),
  builtIn('free_dice', 'Dice tray', 'freeDice', 'board', 1, 10),
]

/** A table in the list of its room. */
export interface TableSummary {
  readonly key: TableKey
  readonly name: string
  readonly kind: GameKind
  readonly players: number
  readonly maxPlayers: number
  readonly hostName: string
  readonly joined: boolean // this person sits or watches there
}

export interface RoomView {
  readonly tables: readonly TableSummary[]
}

const RoomList = shape({
  tables: list(
    shape({
      id: whole(),
      name: text(),
      kind: kindForm,
      players: whole(),
      maxPlayers: whole(1),
      hostName: text(),
      joined: flag(),
    }),
  ),
})

/** Lists can also come as an empty text, which means an empty list. */
export const decodeRoomView = (room: RoomKey, json: string): RoomView => ({
  tables:
    json === '' ? [] : fromJson(RoomList, json).tables.map(({ id, ...summary }) => ({ key: { id, room }, ...summary })),
})

export const decodeGameInfo = GameInfo.read
export const decodeGameInfoList = (json: string) => (json === '' ? [] : fromJson(list(GameInfo), json))
