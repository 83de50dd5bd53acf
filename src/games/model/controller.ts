/** The one way from a screen to tables, rooms and games, whether they are played with others or against this program. */
import type { BuilderDoc } from './documents'
import type { GameInfo, RoomKey, RoomView, TableKey } from './games'
import type { GameIntent } from './intents'
import type { GamePicture } from './objects'
import type { TableView } from './table_view'

/** Told of everything that comes later, never within the call that caused it. */
export type Listener<T> = (value: T) => void
/** Ends what was begun. */
export type Stop = () => void

/** What fails does so with a text for `errorText`. */
export interface GameController {
  /** The games that everybody has, in the order to show them. */
  catalogue(): readonly GameInfo[]
  /** The games kept on this device. */
  myGames(): Promise<readonly GameInfo[]>
  importGame(fileName: string, bytes: Uint8Array): Promise<GameInfo>
  /** From this device; tables where it is played go on. */
  removeGame(id: string): Promise<void>

  newDoc(): Promise<BuilderDoc>
  loadDoc(id: string): Promise<BuilderDoc>
  /** Answers the document as it was stored, with its id and size. */
  saveDoc(doc: BuilderDoc): Promise<BuilderDoc>
  exportDoc(doc: BuilderDoc): Promise<Uint8Array>
  /** Opens a table for trying a document as it is stored. */
  tryDoc(room: RoomKey, doc: BuilderDoc): Promise<TableKey>

  start(room: RoomKey, game: GameInfo): Promise<TableKey>
  loadSave(room: RoomKey, bytes: Uint8Array): Promise<TableKey>
  saveTable(key: TableKey): Promise<Uint8Array>
  /** Takes a free seat, or only watches. */
  join(key: TableKey, watch?: boolean): Promise<void>
  leave(key: TableKey): Promise<void>

  /** `seen` is the `seq` of the view that the person acted on. A refusal reaches the table's notices. */
  act(key: TableKey, intent: GameIntent, seen: number): void
  table(key: TableKey): TableView | undefined
  tableUpdates(key: TableKey, listener: Listener<TableView>): Stop
  /** Short messages for whoever looks at the table. */
  notices(key: TableKey, listener: Listener<string>): Stop
  /** What a picture reference at this table leads to, once it is here. */
  picture(key: TableKey, reference: string): GamePicture | undefined

  room(room: RoomKey): RoomView
  roomUpdates(room: RoomKey, listener: Listener<RoomView>): Stop
  watchRoom(room: RoomKey): Promise<void>
  unwatchRoom(room: RoomKey): Promise<void>
  /** Whether games can be played in that community; false when that can't be found out. */
  available(community: string): Promise<boolean>

  dispose(): void
}
