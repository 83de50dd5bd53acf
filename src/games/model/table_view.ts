/** The state of a table as one person may see it. The device that runs the table creates it; screens only read it. */
import { BackgammonView, CheckersView, ChessView } from './board_views'
import { kindForm, mostSeats, type RoomKey, type TableKey } from './games'
import { flag, fromJson, ifObject, list, shape, text, type Value, whole } from './json'
import { isKind, type Obj, type ObjOf, objectMap } from './objects'
import { PokerView } from './poker_view'
import { DndView } from './role_play_view'

/** Somebody who sits or watches at a table. `slot` is their number there. */
export const Player = shape({ slot: whole(), account: text(), name: text() })
export type Player = Value<typeof Player>

const sent = {
  name: text(),
  kind: kindForm,
  host: whole(), // slots of the host and of the person whose view this is
  you: whole(),
  seats: list(ifObject(Player), mostSeats), // in order; undefined if a seat is empty
  gone: list(whole(), mostSeats), // slots of players who aren't connected, but still have their seat
  watchers: list(Player, 1000),
  objects: objectMap,
  seq: whole(), // grows with every change
  playedAt: whole(), // `seq` of the last move in the game itself
  encrypted: flag(true), // as the table's channel is
  hostAway: flag(), // set by the viewer's device when it can't reach the host's
  over: flag(), // the game has ended, and its players can start another one

  // only the member for the table's own game is set
  poker: ifObject(PokerView),
  chess: ifObject(ChessView),
  checkers: ifObject(CheckersView),
  backgammon: ifObject(BackgammonView),
  dnd: ifObject(DndView),
}
const SentView = shape({ id: whole(), ...sent })

export type TableView = Omit<Value<typeof SentView>, 'id'> & {
  readonly key: TableKey
  readonly roomTitle: string
}

export const encodeTableView = ({ key, roomTitle, ...view }: TableView) => SentView.write({ id: key.id, ...view })

export const decodeTableView = (room: RoomKey, json: string, roomTitle: string): TableView => {
  const { id, ...view } = fromJson(SentView, json)
  return { key: { id, room }, ...view, roomTitle }
}

/** The number of this person's seat; undefined if they only watch. */
export const mySeatIndex = ({ seats, you }: TableView) => {
  const seat = seats.findIndex((player) => player?.slot === you)
  return seat < 0 ? undefined : seat
}

/** Whether a player isn't connected any more. Their seat is given to the next person who wants one. */
export const isGone = ({ gone }: TableView, player: Player | undefined) => !!player && gone.includes(player.slot)

export const hasFreeSeat = (view: TableView) => view.seats.some((player) => !player || isGone(view, player))

export const myHand = (view: TableView): ObjOf<'hand'> | undefined => {
  const seat = mySeatIndex(view)
  if (seat === undefined) return undefined
  for (const object of view.objects.values()) if (isKind(object, 'hand') && object.kind.owner === seat) return object
  return undefined
}

/** From the lowest to the one on top. */
export const sortedObjects = (objects: Iterable<Obj>) => [...objects].sort((one, other) => one.z - other.z)

export const hostPlayer = ({ seats, watchers, host }: TableView) =>
  [...seats, ...watchers].find((player) => player?.slot === host)
