/** The home screen's way to tables: which one is shown, which rooms have any, and where games can be played at all. */
import { observableRef, observableShallow, runInAction } from 'mobx'
import { quietly } from '../../core_bridge/quietly'
import type { GameController } from '../../games/model/controller'
import type { BuilderDoc } from '../../games/model/documents'
import { type RoomKey, type RoomView, roomText, type TableKey, type TableSummary } from '../../games/model/games'
import { environmentValue } from '../../platform/start_data'
import { attempt } from '../../toolkit/attempt'
import { dismissLayers, showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { voicePlace } from '../voice/voice_place'
import type { TableActions } from './table_actions'

/** Games with other people, or against this program where somebody tries them out. */
export const makeGameController = async () => {
  if (environmentValue('VELWYN_FAKE_GAMES') === '1') {
    const { FakeGames } = await import('../../games/local/fake_games')
    return new FakeGames()
  }
  const { LiveGames } = await import('../../games/live/live_games')
  return new LiveGames()
}

/** After this long a community that couldn't play is asked again. */
const askAgainAfter = 30_000

interface OpenBuilder {
  /** "" is a new document. */
  readonly docId: string
  /** Where it can be tried. */
  readonly room: RoomKey
  /** Tells one time from another: whoever makes a new game beside the one that is open gets another screen. */
  readonly opening: number
}

export class GameHub extends HomePart {
  @observableRef accessor controller: GameController | undefined = undefined
  /** Fills the centre in place of the chat. */
  @observableRef accessor shownTable: TableKey | undefined = undefined
  /** What is open in the builder, which covers the table. */
  @observableRef accessor builder: OpenBuilder | undefined = undefined
  /** Where the person goes back to from a table at which they try their game. */
  #tried: { readonly table: TableKey; readonly builder: OpenBuilder } | undefined
  /** Work in the builder that isn't stored, by document. */
  @observableShallow accessor unsaved = new Map<string, BuilderDoc>()
  #openings = 0
  @observableShallow private accessor available = new Set<string>()
  /** The rooms of the open community, the one in which the person talks, and that of the shown table. */
  @observableShallow private accessor rooms = new Map<string, RoomView>()
  readonly #followed = new Map<string, () => void>()

  override start() {
    this.listen(window, 'beforeunload', (event) => {
      if (this.unsaved.size > 0) event.preventDefault()
    })
    this.#connect()
  }

  /** For a table's screen. */
  get actions(): TableActions | undefined {
    const { controller } = this
    return controller && { controller, leave: () => this.leave(), say: showNotice }
  }

  gamesAvailable(community: string) {
    return this.available.has(community)
  }

  /** Role-play isn't offered yet. */
  tablesIn(room: RoomKey): readonly TableSummary[] {
    return this.rooms.get(roomText(room))?.tables.filter(({ kind }) => kind !== 'dnd') ?? []
  }

  show(table: TableKey) {
    runInAction(() => {
      this.shownTable = table
      this.builder = undefined
      this.home.panels.closeDrawers()
    })
  }

  tryOut(table: TableKey, builder: OpenBuilder) {
    this.#tried = { table, builder }
    this.show(table)
  }

  /** Shows a table of the list, after sitting down there or coming to watch. */
  enterTable({ key, kind, joined }: TableSummary, watch: boolean) {
    if (kind === 'dnd') return
    return attempt(async () => {
      if (!joined) await this.controller?.join(key, watch)
      this.show(key)
    })
  }

  openBuilder(docId: string, room: RoomKey) {
    this.builder = { docId, room, opening: ++this.#openings }
  }

  closeBuilder() {
    this.builder = undefined
  }

  closeTable() {
    this.shownTable = undefined
  }

  async leave() {
    const table = this.shownTable
    // a log or a list of watchers goes with its table
    dismissLayers()
    this.closeTable()
    if (table && table === this.#tried?.table) this.builder = this.#tried.builder
    if (table) await attempt(async () => this.controller?.leave(table))
  }

  async #connect() {
    const controller = await makeGameController()
    this.own(() => controller.dispose())
    this.controller = controller
    const now = { fireImmediately: true }
    const { place } = this.home
    this.react(
      () => place.community,
      (community) => community !== undefined && this.#askWhether(controller, community),
      now,
    )
    this.react(
      () => this.shownTable !== undefined && this.#isOutOfReach(this.shownTable),
      (isOut) => isOut && this.closeTable(),
    )
    this.react(
      () => this.#nearRooms().map(roomText),
      () => this.#follow(controller),
      now,
    )
  }

  async #askWhether(controller: GameController, community: string) {
    if (this.available.has(community)) return
    if (await controller.available(community)) this.available.add(community)
    else this.after(askAgainAfter, () => this.#askWhether(controller, community))
  }

  /** Those that somebody may look at now. */
  #nearRooms() {
    const { place } = this.home
    const channels = place.currentCommunity?.channels.filter(({ isVoice, canView }) => isVoice && canView) ?? []
    const rooms = channels.map(({ channelId }) => ({ community: place.community ?? '', channel: channelId }))
    const talk = voicePlace(this.home)
    if (talk) rooms.push({ community: talk.community.communityId, channel: talk.channel.channelId })
    return this.shownTable ? [...rooms, this.shownTable.room] : rooms
  }

  /** Nobody plays on where they may not be any more: then the screen says so. */
  #isOutOfReach({ room }: TableKey) {
    const community = this.home.data.communities.find(({ communityId }) => communityId === room.community)
    return !community?.channels.some(({ channelId, canView }) => channelId === room.channel && canView)
  }

  /** A room where the person sits at a table stays followed, wherever they look. */
  #follow(controller: GameController) {
    const near = new Map(this.#nearRooms().map((room) => [roomText(room), room]))
    for (const [name, room] of near) {
      if (this.#followed.has(name)) continue
      const update = (view: RoomView) => this.rooms.set(name, view)
      update(controller.room(room))
      const stop = this.own(controller.roomUpdates(room, update))
      this.#followed.set(name, () => {
        stop()
        quietly(controller.unwatchRoom(room))
      })
      quietly(controller.watchRoom(room))
    }
    for (const [name, stop] of this.#followed) {
      if (near.has(name) || this.rooms.get(name)?.tables.some(({ joined }) => joined)) continue
      this.#followed.delete(name)
      this.rooms.delete(name)
      stop()
    }
  }
}
