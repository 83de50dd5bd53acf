/**
 * What screens need of tables, rooms and games. `LiveGames` implements it for games with other people, `FakeGames` for games
 * against simulated players.
 */
import type { BuilderDoc } from './documents'
import type { GameInfo, RoomKey, RoomView, TableKey } from './games'
import type { GameIntent } from './intents'
import type { GamePicture } from './objects'
import type { TableView } from './table_view'

/** Called after the call that made the change has returned, never during it. */
export type Listener<T> = (value: T) => void
/** Removes the listener. */
export type Stop = () => void

/** If a call fails, `errorText` can show the error. */
export interface GameController {
  /** The built-in games, in the order to show them. */
  catalogue(): readonly GameInfo[]
  /** The games that are stored on this device. */
  myGames(): Promise<readonly GameInfo[]>
  importGame(fileName: string, bytes: Uint8Array): Promise<GameInfo>
  /** Removes a game from this device. Tables where it is being played go on. */
  removeGame(id: string): Promise<void>

  newDoc(): Promise<BuilderDoc>
  loadDoc(id: string): Promise<BuilderDoc>
  /** Returns the document as it was stored, with its id and size. */
  saveDoc(doc: BuilderDoc): Promise<BuilderDoc>
  exportDoc(doc: BuilderDoc): Promise<Uint8Array>
  /** Opens a table where the person tries out a stored document alone. */
  tryDoc(room: RoomKey, doc: BuilderDoc): Promise<TableKey>

  start(room: RoomKey, game: GameInfo): Promise<TableKey>
  loadSave(room: RoomKey, bytes: Uint8Array): Promise<TableKey>
  saveTable(key: TableKey): Promise<Uint8Array>
  /** Takes a free seat. With `watch`, or if no seat is free, the person only watches. */
  join(key: TableKey, watch?: boolean): Promise<void>
  leave(key: TableKey): Promise<void>

  /** `seenSeq` is the `seq` of the view that the person acted on. If the table refuses, `notices` says why. */
  act(key: TableKey, intent: GameIntent, seenSeq: number): void
  table(key: TableKey): TableView | undefined
  tableUpdates(key: TableKey, listener: Listener<TableView>): Stop
  /** Short messages to show at a table, such as why a move was refused. */
  notices(key: TableKey, listener: Listener<string>): Stop
  /** The picture that a reference stands for; undefined until it was fetched. */
  picture(key: TableKey, reference: string): GamePicture | undefined

  room(room: RoomKey): RoomView
  roomUpdates(room: RoomKey, listener: Listener<RoomView>): Stop
  watchRoom(room: RoomKey): Promise<void>
  unwatchRoom(room: RoomKey): Promise<void>
  /** Whether games can be played in that community; also false if its node can't be asked. */
  available(community: string): Promise<boolean>

  dispose(): void
}
