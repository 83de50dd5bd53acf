/**
 * Games with other people. The core runs the tables that were started on this device, and knows those of others. It sends a
 * hint when a table or room has changed; this class then reads it again, and fetches the pictures that it shows.
 */
import * as core from '../../core_bridge/core'
import { messageOf } from '../../core_bridge/native_core'
import { Owner } from '../../platform/owner'
import type { GameController, Listener } from '../model/controller'
import { assetBytes, type BuilderDoc, decodeDoc, emptyDoc, encodeDoc } from '../model/documents'
import {
  decodeGameInfo,
  decodeGameInfoList,
  decodeRoomView,
  type GameInfo,
  type RoomKey,
  type RoomView,
  roomText,
  type TableKey,
  tableText,
} from '../model/games'
import { encodeIntent, type GameIntent } from '../model/intents'
import { fromJson } from '../model/json'
import { type GamePicture, imageOf, type Obj, wholePicture } from '../model/objects'
import { Subscribers } from '../model/subscribers'
import { decodeTableView, type TableView } from '../model/table_view'

const askAgainAfterMs = 30_000

const roomArgs = ({ community, channel }: RoomKey) => ({ communityId: community, channelId: channel })
const tableArgs = ({ id, room }: TableKey) => ({ ...roomArgs(room), tableId: id })

/** The pictures of an object: its front and its back, or all cards of a hand. */
const picturesOf = ({ kind }: Obj) => {
  const shown = kind.t === 'hand' ? kind.cards : [imageOf(kind), 'back' in kind ? kind.back : undefined]
  return shown.filter((reference) => reference?.startsWith('asset:'))
}

/** Splits a reference: "asset:", the picture's name, and for a card sheet its columns, its rows and the cell. */
const readReference = (reference: string) => {
  const [name = '', cols = 1, rows = 1, index = 0] = reference.slice('asset:'.length).split('/')
  return { name, cols: Number(cols), rows: Number(rows), index: Number(index) }
}

const docFrom = (text: string, assets: readonly core.GameAssetBytes[]) => {
  const bytes = new Map(assets.map((asset) => [asset.name, asset.bytes]))
  return decodeDoc(text, bytes)
}

const docText = (doc: BuilderDoc) => JSON.stringify(encodeDoc(doc))

export class LiveGames extends Owner implements GameController {
  readonly #roomAudience = new Subscribers<RoomView>()
  readonly #tableAudience = new Subscribers<TableView>()
  readonly #noticeAudience = new Subscribers<string>()
  readonly #rooms = new Map<string, RoomView>()
  /** `view` is undefined if the core doesn't know the table. */
  readonly #tables = new Map<string, { readonly key: TableKey; readonly view: TableView | undefined }>()
  /** By reference. Whole pictures are also stored under their name, for all references to a part of them. */
  readonly #pictures = new Map<string, GamePicture>()
  /** Names of whole pictures that were requested, so that each is fetched only once. */
  readonly #requested = new Set<string>()
  readonly #availability = new Map<string, Promise<boolean>>()

  constructor() {
    super()
    this.own(core.gameHints({ onEvent: (hint) => this.#applyHint(hint) }))
    for (const audience of [this.#roomAudience, this.#tableAudience, this.#noticeAudience])
      this.own(() => audience.end())
  }

  catalogue() {
    return decodeGameInfoList(core.gameCatalog())
  }

  async myGames() {
    return decodeGameInfoList(core.gameLibrary())
  }

  async importGame(fileName: string, bytes: Uint8Array) {
    return fromJson({ read: decodeGameInfo }, await core.gameImport({ fileName, bytes }))
  }

  removeGame(id: string) {
    return core.gameDocRemove({ docId: id })
  }

  async newDoc() {
    return emptyDoc
  }

  async loadDoc(id: string) {
    const { doc, assets } = await core.gameDoc({ docId: id })
    return docFrom(doc, assets)
  }

  async saveDoc(doc: BuilderDoc) {
    const assets = assetBytes(doc)
    return docFrom(await core.gameDocSave({ doc: docText(doc), assets }), assets)
  }

  exportDoc(doc: BuilderDoc) {
    return core.gamePack({ doc: docText(doc), assets: assetBytes(doc) })
  }

  tryDoc(room: RoomKey, { id }: BuilderDoc) {
    return this.#start(room, id, { alone: true })
  }

  start(room: RoomKey, { id }: GameInfo) {
    return this.#start(room, id, {})
  }

  async loadSave(room: RoomKey, bytes: Uint8Array) {
    return this.#opened(room, await core.gameResume({ ...roomArgs(room), saveBytes: bytes }))
  }

  saveTable(key: TableKey) {
    return core.gameSave(tableArgs(key))
  }

  async join(key: TableKey, watch = false) {
    await core.gameSeat({ ...tableArgs(key), watching: watch })
    this.#readTable(key)
  }

  async leave(key: TableKey) {
    await core.gameLeave(tableArgs(key))
    this.#tables.delete(tableText(key))
  }

  act(key: TableKey, intent: GameIntent, seenSeq: number) {
    try {
      core.gameAct({
        ...tableArgs(key),
        intent: JSON.stringify(Object.assign({ seen: seenSeq }, encodeIntent(intent))),
      })
    } catch (error) {
      this.#noticeAudience.tell(tableText(key), messageOf(error))
    }
  }

  table(key: TableKey) {
    const name = tableText(key)
    if (!this.#tables.has(name)) this.#readTable(key)
    return this.#tables.get(name)?.view
  }

  tableUpdates(key: TableKey, listener: Listener<TableView>) {
    return this.#tableAudience.add(tableText(key), listener)
  }

  notices(key: TableKey, listener: Listener<string>) {
    return this.#noticeAudience.add(tableText(key), listener)
  }

  picture(_key: TableKey, reference: string) {
    return this.#pictures.get(reference)
  }

  room(room: RoomKey) {
    return this.#rooms.get(roomText(room)) ?? decodeRoomView(room, core.gameRoom(roomArgs(room)))
  }

  roomUpdates(room: RoomKey, listener: Listener<RoomView>) {
    return this.#roomAudience.add(roomText(room), listener)
  }

  async watchRoom(room: RoomKey) {
    await core.gameRoomOpen(roomArgs(room))
    this.#readRoom(room)
  }

  unwatchRoom(room: RoomKey) {
    return core.gameRoomClose(roomArgs(room))
  }

  available(community: string) {
    const answer = this.#availability.get(community) ?? this.#askAvailability(community)
    this.#availability.set(community, answer)
    return answer
  }

  async #askAvailability(community: string) {
    const answer = await core.gameCheck({ communityId: community }).catch(() => false)
    if (!answer) this.after(askAgainAfterMs, () => this.#availability.delete(community))
    return answer
  }

  async #start(room: RoomKey, gameId: string, options: { readonly alone?: boolean }) {
    const id = await core.gameStart({ ...roomArgs(room), gameId, options: JSON.stringify(options) })
    return this.#opened(room, id)
  }

  #opened(room: RoomKey, id: number): TableKey {
    const key = { id, room }
    this.#readTable(key)
    return key
  }

  /** A hint is "room", "table" or "notice", then the room, the table's id and a notice's text, separated by colons. */
  #applyHint(hint: string) {
    const [kind, community, channel, id = '', ...text] = hint.split(':')
    if (community === undefined || channel === undefined) return
    const room = { community, channel }
    if (kind === 'room') this.#readRoom(room)
    if (!/^\d+$/.test(id)) return
    const key = { id: Number(id), room }
    // only tables that are open here: asking for another one would show its people that this person is online
    if (kind === 'table' && this.#tables.has(tableText(key))) this.#readTable(key)
    if (kind === 'notice') this.#noticeAudience.tell(tableText(key), text.join(':'))
  }

  #readRoom(room: RoomKey) {
    const view = decodeRoomView(room, core.gameRoom(roomArgs(room)))
    this.#rooms.set(roomText(room), view)
    this.#roomAudience.tell(roomText(room), view)
  }

  #readTable(key: TableKey) {
    const text = core.gameTable(tableArgs(key))
    const roomTitle = '' // screens know the channel's name
    const view = text === undefined ? undefined : decodeTableView(key.room, text, roomTitle)
    this.#tables.set(tableText(key), { key, view })
    if (!view) return
    this.#fetchPictures(view)
    this.#tableAudience.tell(tableText(key), view)
  }

  #fetchPictures({ key, objects }: TableView) {
    for (const reference of new Set([...objects.values()].flatMap(picturesOf))) {
      if (reference === undefined || this.#pictures.has(reference)) continue
      const { name, cols, rows, index } = readReference(reference)
      const whole = this.#pictures.get(name)
      if (whole) this.#pictures.set(reference, { bytes: whole.bytes, cols, rows, index })
      else this.#fetch(key, name)
    }
  }

  /** If a picture can't be fetched, it is requested again when the table is next read. */
  async #fetch(key: TableKey, name: string) {
    if (this.#requested.has(name)) return
    this.#requested.add(name)
    const bytes = await core.gameAsset({ assetId: name }).catch(() => undefined)
    if (!bytes) {
      this.#requested.delete(name)
      return
    }
    this.#pictures.set(name, wholePicture(bytes))
    this.#readTable(key)
  }
}
