/**
 * A table that this device runs. Each change is stored before other people get it: otherwise the starter could reload the page
 * to roll a die again.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { bool, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { kindFromWire, type TableKey } from '../../../src/games/model/games'
import { decodeIntent } from '../../../src/games/model/intents'
import { fromJson } from '../../../src/games/model/json'
import { systemRandom } from '../../../src/games/model/random'
import { encodeTableView } from '../../../src/games/model/table_view'
import type { GameTable } from '../../../src/games/rules/table'
import { makeTable } from '../../../src/games/rules/tables'
import { Owner } from '../../../src/platform/owner'
import { field, growing } from '../../model/growing'
import { randomId } from '../../model/ids'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'
import type { Received } from '../../page/signals'
import { put, remove } from '../../page/store'
import { hintScreens } from './hints'
import { largestIntent, type TableBox, type TableNotice, type TableRequest } from './model'
import { readersOf, settledReadersOf } from './readers'
import { StoredGame, type TablePictures, tablePictures } from './table_pictures'
import { TableVisitors, wantsView } from './table_visitors'
import { entriesOf } from './view_entries'

export const StoredTable = growing({
  scope: field(1, text),
  id: field(2, u32),
  kind: field(3, text),
  name: field(4, text),
  game: field(5, StoredGame),
  seats: field(6, u32),
  /** The accounts of all people who have been at the table, by slot. The starter is the first. */
  people: field(7, list(text)),
  state: field(8, text),
  /** The starter only tries the game: nobody else sees the table. */
  alone: field(9, bool),
})
export type StoredTable = Value<typeof StoredTable>

export const tablesKey = 'games:table:'
/** Begins with the time of the start, so that tables are loaded in the order in which others see them. */
export const tableKey = ({ scope, id }: StoredTable, startedAt: number) => `${tablesKey}${scope}:${startedAt}:${id}`

const mostPeople = 1000

export class HostedTable extends Owner {
  /** New each time that the starter's page is opened. Other devices then need a new `TableLine`. */
  readonly run = randomId()
  readonly #table: GameTable
  readonly #people: string[]
  readonly #pictures: TablePictures
  readonly #visitors: TableVisitors
  /** The number of changes since the page was opened. */
  changes = 0
  #isStored = true
  /** True while an object is still being dragged: such a move isn't worth storing. */
  #isDragStep = false
  /** Called when the channel's list of tables may have changed. */
  onListChange = () => {}

  constructor(
    private readonly session: Session,
    private readonly stored: StoredTable,
    private readonly storeKey: string,
  ) {
    super()
    const { kind, name, people, seats, state } = stored
    this.#people = [...people]
    this.#pictures = tablePictures(session, stored.game)
    this.#visitors = new TableVisitors(session, this, this.#pictures)
    this.own(() => this.#visitors.dispose())
    const [starter = ''] = people
    this.#table = makeTable({
      key: this.key,
      kind: kindFromWire(kind),
      name,
      host: this.#slotOf(session.me),
      seats: Array.from({ length: seats }, (_, seat) => (seat === 0 ? this.#player(starter) : undefined)),
      encrypted: this.#isEncrypted,
      practice: false,
      random: systemRandom,
      doc: this.#pictures.doc,
      changed: () => this.#changed(),
    })
    if (state) this.#table.reopen(fromJson({ read: (saved) => saved }, state))
    else this.#table.open()
    this.own(() => this.#table.close())
  }

  get scope() {
    return this.stored.scope
  }

  get id() {
    return this.stored.id
  }

  get key(): TableKey {
    const { communityId, channelId = '' } = parseScope(this.stored.scope)
    return { id: this.stored.id, room: { community: communityId, channel: channelId } }
  }

  get isAlone() {
    return this.stored.alone
  }

  get pictures() {
    return this.stored.game.pictures.map(({ digest }) => digest)
  }

  get notice(): TableNotice {
    const { id, kind, name } = this.stored
    const sitting = this.#table.playing.map(({ account }) => account)
    const watching = this.#table.watchers.map(({ account }) => account)
    return { id, run: this.run, kind, name, seats: this.#table.seats.length, sitting, watching, changes: this.changes }
  }

  get isDeserted() {
    return this.#table.watchers.length === 0 && this.#table.playing.length === 0
  }

  /** The table as the person at this device sees it. */
  get view() {
    return JSON.stringify(encodeTableView(this.#table.viewFor(this.#slotOf(this.session.me))), (_name, part) =>
      typeof part === 'string' ? this.#pictures.withDigest(part) : part,
    )
  }

  join(accountId: string, { watch }: { readonly watch: boolean }) {
    const player = this.#player(accountId)
    if (watch && this.#table.watchers.some(({ slot }) => slot === player.slot)) return
    this.#table.join(player, { watching: watch })
  }

  leave(accountId: string) {
    this.#table.leave(this.#slotOf(accountId))
  }

  act(accountId: string, intentText: string, seenSeq: number) {
    if (intentText.length > largestIntent) throw new CoreError(`a game message can be at most ${largestIntent} bytes`)
    const intent = fromJson({ read: decodeIntent }, intentText)
    this.#isDragStep = intent.t === 'move' && !intent.done
    try {
      this.#table.act(this.#slotOf(accountId), intent, seenSeq)
    } finally {
      this.#isDragStep = false
    }
  }

  /** Carries out a request of a player or watcher, or throws the reason why not. */
  do(accountId: string, { what, intent, seen }: TableRequest) {
    if (what === 'act') this.act(accountId, intent, seen)
    else if (what === 'leave') this.leave(accountId)
    // when the starter's page was opened again, watchers return with a "look"
    else if (wantsView(what)) this.join(accountId, { watch: what !== 'sit' })
  }

  /** The entries of the view that this person may see. */
  entriesFor(accountId: string) {
    return entriesOf(this.#table.viewFor(this.#slotOf(accountId)), (reference) => this.#pictures.withDigest(reference))
  }

  /** Stores all changes so far. Only then may other people get them. */
  async storeChanges() {
    if (!this.#isStored) await this.store()
    hintScreens(this.session, 'table', this.scope, this.id)
    this.onListChange()
  }

  /** The table's state for a file, and the accounts that may open this file. */
  saveForFile() {
    const sitting = this.#table.seats.flatMap((player) => player?.account ?? [])
    return { table: this.#withState(this.#table.saveForFile()), owners: new Set([this.session.me, ...sitting]) }
  }

  markAllGone() {
    this.#table.markAllGone()
  }

  #withState(saved: unknown): StoredTable {
    return { ...this.stored, people: this.#people, state: JSON.stringify(saved) }
  }

  /** Removes people from the table who can no longer see the channel. */
  removeNonReaders() {
    const readers = settledReadersOf(this.session, this.scope)
    if (!readers) return
    for (const player of [...this.#table.seats, ...this.#table.watchers])
      if (player && !readers.has(player.account)) this.#table.leave(player.slot)
    this.#visitors.keepOnly(readers)
  }

  /** Sends a heartbeat to everybody, and marks people as missing from whom nothing has come for too long. */
  checkPresence() {
    this.#visitors.sendHeartbeat()
    for (const { slot, account } of [...this.#table.playing, ...this.#table.watchers])
      if (account !== this.session.me && !this.#visitors.isThere(account)) this.#table.markGone(slot)
  }

  followReach(canBeReached: boolean) {
    if (canBeReached || this.isAlone) this.#table.continueClock()
    else this.#table.stopClock()
  }

  /** Sends nothing more until somebody comes back. */
  pause() {
    this.#visitors.keepOnly(new Set())
  }

  /** Stores the table, with the time that has passed on its clocks. */
  async store() {
    // a closed table must not return when the page is opened again, and a trial ends with the page
    if (this.ended || this.isAlone) return
    this.#isStored = true
    await this.session.store.write([put(this.storeKey, StoredTable, this.#withState(this.#table.save()))])
  }

  /** Handles what another device sends to the table. */
  handle(received: Received<TableBox>) {
    if (!this.isAlone && this.#readers?.has(received.from)) this.#visitors.handle(received)
  }

  async close() {
    this.dispose()
    await this.session.store.write([remove(this.storeKey)])
  }

  get #readers() {
    return readersOf(this.session, this.scope)
  }

  get #isEncrypted() {
    return this.stored.game.encrypted
  }

  /** Somebody who is new at the table gets the next slot. */
  #slotOf(accountId: string) {
    const at = this.#people.indexOf(accountId)
    if (at >= 0) return at + 1
    if (this.#people.length >= mostPeople) throw new CoreError('too large')
    return this.#people.push(accountId)
  }

  #player(accountId: string) {
    const { communityId } = parseScope(this.stored.scope)
    return { slot: this.#slotOf(accountId), account: accountId, name: this.session.nameOf(communityId, accountId) }
  }

  #changed() {
    this.changes++
    if (!this.#isDragStep) this.#isStored = false
    this.#visitors.sendSoon()
  }
}
