/**
 * Games against simulated players, for trying out the screens without a node. Every table runs in this page, and nothing is
 * stored. Used if the environment variable VELWYN_FAKE_GAMES is 1.
 */

import type { GameController, Listener, Stop } from '../model/controller'
import { type BuilderDoc, emptyDoc, pieceImage } from '../model/documents'
import {
  builtInGames,
  type GameInfo,
  type GameKind,
  type RoomKey,
  type RoomView,
  roomText,
  type TableKey,
  tableText,
} from '../model/games'
import type { GameIntent } from '../model/intents'
import { seededRandom } from '../model/random'
import { Subscribers } from '../model/subscribers'
import type { Player, TableView } from '../model/table_view'
import { LocalTable, me } from './local_table'
import { castleSiege, sampleGames } from './samples'
import { botPlayer } from './simulated_players'

type Seats = readonly (Player | undefined)[]

/**
 * The person has the first seat. The length of the result is the number of seats, and undefined is
 * an empty one: free tables, for example, have two players and four empty seats.
 */
const seatsFor = (kind: GameKind, doc: BuilderDoc | undefined, alone: boolean): Seats => {
  switch (kind) {
    case 'holdem':
    case 'omaha':
      return [me, botPlayer(3), botPlayer(2), botPlayer(0), botPlayer(1), botPlayer(4)]
    case 'chess':
      return [me, botPlayer(0)]
    case 'checkers':
      return [me, botPlayer(1)]
    case 'backgammon':
      return [me, botPlayer(2)]
    case 'dnd':
      return [me, botPlayer(0), botPlayer(1), botPlayer(4), botPlayer(3), undefined]
    case 'custom': {
      const others = alone ? [] : [botPlayer(0), botPlayer(1)]
      // `maxPlayers` decides how many seats there are: 4 gives the person, two simulated players
      // and an empty seat, while 2 leaves out the second simulated player.
      return Array.from({ length: doc?.maxPlayers ?? 1 }, (_, seat) => [me, ...others][seat])
    }
    default:
      return [me, botPlayer(0), undefined, undefined, undefined, undefined]
  }
}

const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

/**
 * Keeps one `LocalTable` per open table. Changes come back through `#announce`, which names only
 * the table and its room; the listeners then read the present view or room, so no copies have to
 * be kept in step.
 */
export class FakeGames implements GameController {
  /** Any fixed number: cards and dice are then the same in every run. */
  readonly #random = seededRandom(7)
  readonly #tables = new Map<string, LocalTable>()
  readonly #docs = new Map<string, BuilderDoc>()
  readonly #tableAudience = new Subscribers()
  readonly #roomAudience = new Subscribers()
  /**
   * Replaced by a new array on each change, since `sampleGames` is shared by all instances.
   */
  #myGames = sampleGames
  #nextTableId = 4096 // any number will do

  catalogue() {
    return builtInGames
  }

  async myGames() {
    return this.#myGames
  }

  /**
   * Only the length of the bytes is used. The game has no document in `#docs`, so starting it
   * opens Castle Siege's pieces under the imported name.
   */
  async importGame(fileName: string, bytes: Uint8Array) {
    const game: GameInfo = {
      id: `import-${this.#myGames.length}`,
      name: fileName.replace(/\.vwgame$/, ''),
      kind: 'custom',
      category: 'board',
      minPlayers: 1,
      maxPlayers: 6,
      bytes: bytes.length,
      mine: false,
      icon: 'puzzle',
    }
    this.#myGames = [...this.#myGames, game]
    return game
  }

  async removeGame(id: string) {
    this.#docs.delete(id)
    this.#myGames = this.#myGames.filter((game) => game.id !== id)
  }

  async newDoc() {
    return emptyDoc
  }

  /**
   * A saved version goes first, so an edited Castle Siege is found before the sample. Other games
   * without a document get an empty one with their id and name.
   */
  async loadDoc(id: string) {
    const name = this.#myGames.find((game) => game.id === id)?.name ?? ''
    return this.#docs.get(id) ?? (id === castleSiege.id ? castleSiege : { ...emptyDoc, id, name, seats: [] })
  }

  /**
   * A document without an id gets one here, and only the returned copy has it: saving the old
   * object again would add a second game. One with an id replaces its earlier version and moves to
   * the end of the list.
   */
  async saveDoc(doc: BuilderDoc) {
    const id = doc.id || `made-${this.#docs.size + 1}`
    const stored = { ...doc, id, bytes: (await this.exportDoc(doc)).length }
    this.#docs.set(id, stored)
    const { name, minPlayers, maxPlayers, bytes } = stored
    const game: GameInfo = {
      id,
      name,
      kind: 'custom',
      category: 'board',
      minPlayers,
      maxPlayers,
      bytes,
      mine: true,
      icon: 'castle',
    }
    this.#myGames = [...this.#myGames.filter((other) => other.id !== id), game]
    return stored
  }

  async exportDoc(doc: BuilderDoc) {
    // A header line and then the assets' bytes, with nothing between them. The name Mine gives a
    // header of 19 bytes, so one asset of 3 bytes makes 22.
    const parts = [bytesOf(`vwgame fake 1 ${doc.name}\n`), ...doc.assets.map(({ bytes }) => bytes)]
    const all = new Uint8Array(parts.reduce((size, { length }) => size + length, 0))
    let at = 0
    for (const part of parts) {
      all.set(part, at)
      at += part.length
    }
    return all
  }

  async tryDoc(room: RoomKey, doc: BuilderDoc) {
    return this.#open(this.#newKey(room), 'custom', doc.name, { doc, alone: true })
  }

  async start(room: RoomKey, game: GameInfo) {
    return this.#openGame(this.#newKey(room), game)
  }

  /** The files that `saveTable` makes have no content, so this opens a deck of cards. */
  async loadSave(room: RoomKey, _bytes: Uint8Array) {
    return this.openTable(this.#newKey(room), 'freeCards')
  }

  async saveTable({ id }: TableKey) {
    return bytesOf(`vwsave fake ${id}`)
  }

  async join(key: TableKey, watch = false) {
    this.#find(key)?.join(watch)
  }

  async leave(key: TableKey) {
    this.#find(key)?.close()
    // The table is gone before the room is told, so listeners count without it. Leaving twice
    // announces nothing, as the second delete returns false.
    if (this.#tables.delete(tableText(key))) this.#announce(key)
  }

  act(key: TableKey, intent: GameIntent, seenSeq: number) {
    this.#find(key)?.act(intent, seenSeq)
  }

  table(key: TableKey) {
    return this.#find(key)?.view
  }

  tableUpdates(key: TableKey, listener: Listener<TableView>) {
    return this.#tableAudience.add(tableText(key), () => {
      const view = this.table(key)
      if (view) listener(view)
    })
  }

  /**
   * `LocalTable` drops refused moves, so there is nothing to tell and nothing to stop.
   */
  notices(): Stop {
    return () => {}
  }

  picture(key: TableKey, reference: string) {
    const doc = this.#find(key)?.setting.doc
    return doc && pieceImage(doc, reference)
  }

  room(room: RoomKey): RoomView {
    const tables = [...this.#tables.values()].filter(({ key }) => roomText(key.room) === roomText(room))
    return { tables: tables.map(({ summary }) => summary) }
  }

  roomUpdates(room: RoomKey, listener: Listener<RoomView>) {
    return this.#roomAudience.add(roomText(room), () => listener(this.room(room)))
  }

  async watchRoom() {}
  async unwatchRoom() {}

  async available() {
    return true
  }

  dispose() {
    // Stops the thinking timers, which would otherwise go on deciding moves for tables that are no
    // longer in the map.
    for (const table of this.#tables.values()) table.close()
    this.#tables.clear()
    this.#tableAudience.end()
    this.#roomAudience.end()
  }

  /** Also called by a game's own window: it has another `FakeGames`, which doesn't know the table that the window shows. */
  openTable(key: TableKey, kind: GameKind) {
    // A key and a kind don't say which game it was, so the first of that kind is taken, built-in
    // games before the person's own.
    const game = [...builtInGames, ...this.#myGames].find((one) => one.kind === kind)
    return this.#openGame(key, game ?? { id: '', name: '', kind })
  }

  #openGame(key: TableKey, { id, kind, name }: Pick<GameInfo, 'id' | 'kind' | 'name'>) {
    const doc = kind === 'custom' ? (this.#docs.get(id) ?? castleSiege) : undefined
    const tableName = kind === 'dnd' ? name.replace(' campaign', '') : name // "Ember Vale campaign" is played at "Ember Vale"
    return this.#open(key, kind, tableName, { doc })
  }

  #open(key: TableKey, kind: GameKind, name: string, { doc, alone = false }: { doc?: BuilderDoc; alone?: boolean }) {
    const setting = { key, kind, name: name || (doc?.name ?? ''), doc, seats: seatsFor(kind, doc, alone) }
    // All tables draw from the one `#random`, so what a table deals depends on the draws made
    // before it.
    this.#tables.set(tableText(key), new LocalTable(setting, this.#random, (changed) => this.#announce(changed)))
    this.#announce(key)
    return key
  }

  #newKey(room: RoomKey): TableKey {
    return { id: this.#nextTableId++, room }
  }

  #find(key: TableKey) {
    // Looked up by text, because a `Map` compares objects by identity and a caller's key may be
    // another object with the same ids.
    return this.#tables.get(tableText(key))
  }

  #announce(key: TableKey) {
    this.#tableAudience.tell(tableText(key))
    this.#roomAudience.tell(roomText(key.room))
  }
}
