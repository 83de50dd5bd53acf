/** A table that this device runs. It is stored before anybody hears of a change: a page that comes back rolls no die again. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { bool, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { kindFromWire, type TableKey } from '../../../src/games/model/games'
import { decodeIntent } from '../../../src/games/model/intents'
import { readText } from '../../../src/games/model/json'
import { systemRandom } from '../../../src/games/model/random'
import { encodeTableView } from '../../../src/games/model/table_view'
import type { GameTable } from '../../../src/games/rules/table'
import { makeTable } from '../../../src/games/rules/tables'
import { Owner } from '../../../src/platform/owner'
import { peopleReading } from '../../model/community'
import { field, growing } from '../../model/growing'
import { randomId } from '../../model/ids'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'
import type { Received } from '../../page/signals'
import { put, remove } from '../../page/store'
import { hint } from './hints'
import { type Asked, largestIntent, type TableBox, type TableNotice } from './model'
import { KeptGame, type TablePictures, tablePictures } from './table_pictures'
import { comes, TableVisitors } from './table_visitors'
import { entriesOf } from './view_entries'

export const KeptTable = growing({
  scope: field(1, text),
  id: field(2, u32),
  kind: field(3, text),
  name: field(4, text),
  game: field(5, KeptGame),
  seats: field(6, u32),
  /** Accounts by their slots, from the starter's on. */
  people: field(7, list(text)),
  state: field(8, text),
  /** Its starter tries a game there: nobody else hears of the table. */
  alone: field(9, bool),
})
export type KeptTable = Value<typeof KeptTable>

export const tablesKey = 'games:table:'
/** The store gives tables back in the order in which they were started, as the others see them. */
export const tableKey = ({ scope, id }: KeptTable, startedAt: number) => `${tablesKey}${scope}:${startedAt}:${id}`

const mostPeople = 1000

export class HostedTable extends Owner {
  /** A page that takes a table up again begins new lines. */
  readonly run = randomId()
  readonly #table: GameTable
  readonly #people: string[]
  readonly #pictures: TablePictures
  readonly #visitors: TableVisitors
  /** How many there were. */
  changes = 0
  #isKept = true
  #isStep = false
  /** Called when there is something new for the channel's list. */
  onListed = () => {}

  constructor(
    private readonly session: Session,
    private readonly kept: KeptTable,
    private readonly storeKey: string,
  ) {
    super()
    const { kind, name, people, seats, state } = kept
    this.#people = [...people]
    this.#pictures = tablePictures(session, kept.game)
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
    if (state) this.#table.reopen(readText({ read: (saved) => saved }, state))
    else this.#table.open()
    this.own(() => this.#table.close())
  }

  get scope() {
    return this.kept.scope
  }

  get id() {
    return this.kept.id
  }

  get key(): TableKey {
    const { communityId, channelId = '' } = parseScope(this.kept.scope)
    return { id: this.kept.id, room: { community: communityId, channel: channelId } }
  }

  get isAlone() {
    return this.kept.alone
  }

  get pictures() {
    return this.kept.game.pictures.map(({ digest }) => digest)
  }

  get notice(): TableNotice {
    const { id, kind, name } = this.kept
    const sitting = this.#table.playing.map(({ account }) => account)
    const watching = this.#table.watchers.map(({ account }) => account)
    return { id, run: this.run, kind, name, seats: this.#table.seats.length, sitting, watching, changes: this.changes }
  }

  get isDeserted() {
    return this.#table.watchers.length === 0 && this.#table.playing.length === 0
  }

  /** The table as this device's person sees it. */
  get view() {
    return JSON.stringify(encodeTableView(this.#table.viewFor(this.#slotOf(this.session.me))), (_name, part) =>
      typeof part === 'string' ? this.#pictures.named(part) : part,
    )
  }

  join(accountId: string, watch: boolean) {
    const player = this.#player(accountId)
    if (watch && this.#table.watchers.some(({ slot }) => slot === player.slot)) return
    this.#table.join(player, watch)
  }

  leave(accountId: string) {
    this.#table.leave(this.#slotOf(accountId))
  }

  act(accountId: string, intentText: string, seen: number) {
    if (intentText.length > largestIntent) throw new CoreError(`a game message can be at most ${largestIntent} bytes`)
    const intent = readText({ read: decodeIntent }, intentText)
    this.#isStep = intent.t === 'move' && !intent.done
    try {
      this.#table.act(this.#slotOf(accountId), intent, seen)
    } finally {
      this.#isStep = false
    }
  }

  /** Does what somebody asks for, or throws why not. */
  do(accountId: string, { what, intent, seen }: Asked) {
    if (what === 'act') this.act(accountId, intent, seen)
    else if (what === 'leave') this.leave(accountId)
    // the watchers of a table that was taken up again come back by looking
    else if (comes(what)) this.join(accountId, what !== 'sit')
  }

  /** What somebody may see. */
  entriesFor(accountId: string) {
    return entriesOf(this.#table.viewFor(this.#slotOf(accountId)), (reference) => this.#pictures.named(reference))
  }

  /** Stores what has changed until now; from then on others may hear of it. */
  async settle() {
    if (!this.#isKept) await this.keep()
    hint(this.session, 'table', this.scope, this.id)
    this.onListed()
  }

  /** A table that begins anew elsewhere, and who may take it there. */
  saveForFile() {
    const sitting = this.#table.seats.flatMap((player) => player?.account ?? [])
    return { table: this.#keptWith(this.#table.saveForFile()), owners: new Set([this.session.me, ...sitting]) }
  }

  missEverybody() {
    this.#table.missEverybody()
  }

  #keptWith(saved: unknown): KeptTable {
    return { ...this.kept, people: this.#people, state: JSON.stringify(saved) }
  }

  /** Whoever may no longer see the channel has no seat there either. */
  letGo() {
    const readers = this.#readers
    if (!readers) return
    for (const player of [...this.#table.seats, ...this.#table.watchers])
      if (player && !readers.has(player.account)) this.#table.leave(player.slot)
    this.#visitors.keepOnly(readers)
  }

  /** Finds out who is still there, and goes on without the others. */
  sign() {
    this.#visitors.sign()
    for (const { slot, account } of [...this.#table.playing, ...this.#table.watchers])
      if (account !== this.session.me && !this.#visitors.isThere(account)) this.#table.miss(slot)
  }

  /** Keeps how much time has gone by, too. */
  async keep() {
    // one that has closed would be there again when the page is next opened, and a trial ends with the page
    if (this.ended || this.isAlone) return
    this.#isKept = true
    await this.session.store.write([put(this.storeKey, KeptTable, this.#keptWith(this.#table.save()))])
  }

  /** Takes what a device says to the table. */
  take(received: Received<TableBox>) {
    if (!this.isAlone && this.#readers?.has(received.from)) this.#visitors.take(received)
  }

  async close() {
    this.dispose()
    await this.session.store.write([remove(this.storeKey)])
  }

  /** Nothing while the community isn't known yet. */
  get #readers() {
    const { communityId, channelId = '' } = parseScope(this.scope)
    const community = this.session.nodeOf(communityId)?.copy.communities.get(communityId)
    return community?.about && peopleReading(community, channelId)
  }

  get #isEncrypted() {
    return this.kept.game.encrypted
  }

  #slotOf(accountId: string) {
    const at = this.#people.indexOf(accountId)
    if (at >= 0) return at + 1
    if (this.#people.length >= mostPeople) throw new CoreError('too large')
    return this.#people.push(accountId)
  }

  #player(accountId: string) {
    const { communityId } = parseScope(this.kept.scope)
    return { slot: this.#slotOf(accountId), account: accountId, name: this.session.nameOf(communityId, accountId) }
  }

  #changed() {
    this.changes++
    if (!this.#isStep) this.#isKept = false
    this.#visitors.tellSoon()
  }
}
