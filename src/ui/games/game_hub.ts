/** The home screen's access to games: the open table, the tables of each voice channel, and the communities that have games. */
import { observableRef, observableShallow, runInAction } from 'mobx'
import { quietly } from '../../core_bridge/quietly'
import type { GameController } from '../../games/model/controller'
import type { BuilderDoc } from '../../games/model/documents'
import {
  type RoomKey,
  type RoomView,
  roomText,
  type TableKey,
  type TableSummary,
  tableText,
} from '../../games/model/games'
import { environmentValue } from '../../platform/start_data'
import { attempt } from '../../toolkit/attempt'
import { dismissLayers, showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { voicePlace } from '../voice/voice_place'
import type { TableActions } from './table_actions'

/** Returns games with other people, or simulated ones for trying out the screens. */
export const makeGameController = async () => {
  if (environmentValue('VELWYN_FAKE_GAMES') === '1') {
    const { FakeGames } = await import('../../games/local/fake_games')
    return new FakeGames()
  }
  const { LiveGames } = await import('../../games/live/live_games')
  return new LiveGames()
}

/** No table can be started in a community whose node isn't known yet. It is checked again after this time. */
const checkAgainAfterMs = 30_000
/** When a community moves to another node, its channels are missing for a moment. */
const channelsArriveMs = 1000

interface OpenBuilder {
  /** "" for a new document. */
  readonly docId: string
  /** The room in which the game can be tried out. */
  readonly room: RoomKey
  /** Counts how often the builder was opened. If a new game is started while another one is open, it gets a new screen. */
  readonly openingNumber: number
}

export class GameHub extends HomePart {
  @observableRef accessor controller: GameController | undefined = undefined
  /** The table that is shown in the centre instead of the chat. */
  @observableRef accessor shownTable: TableKey | undefined = undefined
  /** The document that is open in the builder, which covers the table. */
  @observableRef accessor builder: OpenBuilder | undefined = undefined
  /** The table at which the person tries out their game. When they leave it, the builder opens again. */
  #trial: { readonly table: TableKey; readonly builder: OpenBuilder } | undefined
  /** Documents with changes that aren't saved, by id. */
  @observableShallow accessor unsavedDocuments = new Map<string, BuilderDoc>()
  #openings = 0
  /** The communities in which tables can be started. */
  @observableShallow private accessor available = new Set<string>()
  /** The rooms of the open community, of the person's call, and of the tables where they sit or that they look at. */
  @observableShallow private accessor rooms = new Map<string, RoomView>()
  /** Functions that end the subscription to a room, by the room. */
  readonly #subscriptions = new Map<string, () => void>()

  override start() {
    this.listen(window, 'beforeunload', (event) => {
      if (this.unsavedDocuments.size > 0) event.preventDefault()
    })
    this.#connect()
  }

  /** What a table's screen needs. */
  get actions(): TableActions | undefined {
    const { controller } = this
    return controller && { controller, leave: () => this.leave(), say: showNotice }
  }

  gamesAvailable(community: string) {
    return this.available.has(community)
  }

  /** Leaves out role-play tables, since role-play isn't offered yet. */
  tablesIn(room: RoomKey): readonly TableSummary[] {
    return this.rooms.get(roomText(room))?.tables.filter(({ kind }) => kind !== 'dnd') ?? []
  }

  /** Opens a table. If it is open already, its screen takes the keyboard focus. */
  show(table: TableKey) {
    runInAction(() => {
      // a new object, since that makes an open screen take the focus
      this.shownTable = { ...table }
      this.builder = undefined
      this.home.panels.closeDrawers()
      // a stream in full screen would cover the table
      this.home.share.uncover()
    })
  }

  tryOut(table: TableKey, builder: OpenBuilder) {
    this.#trial = { table, builder }
    this.show(table)
  }

  /** Opens a table from the list. Unless the person is there already, they take a seat or watch. */
  enterTable({ key, joined }: TableSummary, watch: boolean) {
    return attempt(async () => {
      // if the person has opened something else while they joined, that stays open
      const isStillHere = joined || (await this.home.place.staysDuring(this.controller?.join(key, watch)))
      if (isStillHere) this.show(key)
    })
  }

  openBuilder(docId: string, room: RoomKey) {
    this.builder = { docId, room, openingNumber: ++this.#openings }
  }

  closeBuilder() {
    this.builder = undefined
  }

  closeTable() {
    this.shownTable = undefined
  }

  async leave() {
    const table = this.shownTable
    // closes what belongs to the table, such as its log or its list of watchers
    dismissLayers()
    this.closeTable()
    if (table && this.#trial && tableText(table) === tableText(this.#trial.table)) this.builder = this.#trial.builder
    if (table) await attempt(async () => this.controller?.leave(table))
  }

  async #connect() {
    const controller = await makeGameController()
    this.own(() => controller.dispose())
    this.controller = controller
    const immediately = { fireImmediately: true }
    const { place } = this.home
    this.react(
      () => place.communityId,
      (community) => community !== undefined && this.#checkAvailable(controller, community),
      immediately,
    )
    this.react(
      () => this.#isShownOutOfReach,
      (isOut) => isOut && this.after(channelsArriveMs, () => this.#isShownOutOfReach && this.closeTable()),
    )
    this.react(
      () => this.#nearRooms().map(roomText),
      () => this.#subscribe(controller),
      immediately,
    )
  }

  async #checkAvailable(controller: GameController, community: string) {
    if (this.available.has(community)) return
    if (await controller.available(community)) this.available.add(community)
    else this.after(checkAgainAfterMs, () => this.#checkAvailable(controller, community))
  }

  /** The rooms whose tables may be visible now. */
  #nearRooms() {
    const { communityId = '', channels = [] } = this.home.place.currentCommunity ?? {}
    const rooms = channels
      .filter(({ isVoice, canView }) => isVoice && canView)
      .map(({ channelId }) => ({ community: communityId, channel: channelId }))
    const call = voicePlace(this.home)
    if (call) rooms.push({ community: call.community.communityId, channel: call.channel.channelId })
    return this.shownTable ? [...rooms, this.shownTable.room] : rooms
  }

  /** Whether the person can no longer see the channel of the table that is shown. Then the table is closed. */
  get #isShownOutOfReach() {
    if (!this.shownTable) return false
    const { room } = this.shownTable
    const community = this.home.data.communities.find(({ communityId }) => communityId === room.community)
    return !community?.channels.some(({ channelId, canView }) => channelId === room.channel && canView)
  }

  #isShownFrom(room: RoomView | undefined) {
    const { shownTable } = this
    return shownTable !== undefined && room?.tables.some(({ key }) => tableText(key) === tableText(shownTable)) === true
  }

  /** Subscribes to the rooms whose tables may be visible. A room where the person sits at a table stays subscribed. */
  #subscribe(controller: GameController) {
    const near = new Map(this.#nearRooms().map((room) => [roomText(room), room]))
    for (const [name, room] of near) {
      if (this.#subscriptions.has(name)) continue
      const update = (view: RoomView) => {
        const hasClosed = this.#isShownFrom(this.rooms.get(name)) && !this.#isShownFrom(view)
        this.rooms.set(name, view)
        if (hasClosed) this.closeTable()
      }
      update(controller.room(room))
      const stop = this.own(controller.roomUpdates(room, update))
      this.#subscriptions.set(name, () => {
        stop()
        quietly(controller.unwatchRoom(room))
      })
      quietly(controller.watchRoom(room))
    }
    for (const [name, stop] of this.#subscriptions) {
      if (near.has(name) || this.rooms.get(name)?.tables.some(({ joined }) => joined)) continue
      this.#subscriptions.delete(name)
      this.rooms.delete(name)
      stop()
    }
  }
}
