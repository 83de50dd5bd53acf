/**
 * A table that this device runs. It is stored before anybody hears of a change, so that a page that comes back rolls no die
 * again; each person's devices are told what has changed in their own view, and never what others hold.
 */
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { fields, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { kindFromWire, type TableKey } from '../../../src/games/model/games'
import { decodeIntent } from '../../../src/games/model/intents'
import { readText } from '../../../src/games/model/json'
import { systemRandom } from '../../../src/games/model/random'
import { encodeTableView } from '../../../src/games/model/table_view'
import type { GameTable } from '../../../src/games/rules/table'
import { makeTable } from '../../../src/games/rules/tables'
import { Owner } from '../../../src/platform/owner'
import { peopleReading } from '../../model/community'
import { randomId } from '../../model/ids'
import { placeOf } from '../../model/kind'
import type { Session } from '../../page/session'
import type { Received } from '../../page/signals'
import { put, remove } from '../../page/store'
import { hint } from './hints'
import { type Answer, Asked, fromTable, largestIntent, type TableBox, type TableNotice, Told } from './model'
import { PictureTurns, sendingShareOf } from './picture_turns'
import { TableLine } from './table_line'
import { KeptGame, type TablePictures, tablePictures } from './table_pictures'
import { changesOf, type Entries, entriesOf } from './view_entries'

export const KeptTable = fields({
  scope: text,
  id: u32,
  kind: text,
  name: text,
  game: KeptGame,
  seats: u32,
  /** Accounts by their slots, from the starter's on. */
  people: list(text),
  state: text,
})
export type KeptTable = Value<typeof KeptTable>

export const tablesKey = 'games:table:'

export const betweenTellingMs = 50
/** The more people are there, the less often each of them hears: the node takes only so many signals a minute. */
const forEachToldMs = 4
/** Ten such messages fit into one request. */
const mostBytes = 64 * 1024
const toldAtOnce = 10
/** Every reload of somebody's page is a visit. Each person has their own, so that nobody uses up those of others. */
const mostVisits = 1000
const mostPeople = 1000

interface Visitor {
  readonly accountId: string
  readonly deviceId: string
  readonly line: TableLine
  /** What that page has of its view. */
  readonly told: Map<string, string>
  answers: Answer[]
  isAway: boolean
  isNew: boolean
}

interface Moment {
  /** By account. */
  readonly views: ReadonlyMap<string, Entries>
  readonly changes: number
}

const noPicture = { picture: '', part: 0, parts: 0, bytes: new Uint8Array() }

const refusalOf = (error: unknown) => {
  if (!(error instanceof CoreError)) console.error(error)
  return messageOf(error)
}

export class HostedTable extends Owner {
  /** A page that takes a table up again begins new lines. */
  readonly run = randomId()
  readonly #table: GameTable
  readonly #people: string[]
  readonly #visitors = new Map<string, Visitor>()
  /** How many there were, by account. */
  readonly #visits = new Map<string, number>()
  readonly #pictures: TablePictures
  readonly #turns: PictureTurns<Visitor>
  #changes = 0
  #isKept = true
  #isStep = false
  #isDue = false
  /** When people may be told again. */
  #tellsFrom = 0
  #isSending = false
  #wake = () => {}
  /** Called when there is something new for the channel's list. */
  onListed = () => {}

  constructor(
    private readonly session: Session,
    private readonly kept: KeptTable,
  ) {
    super()
    const { kind, name, people, seats, state } = kept
    this.#people = [...people]
    this.#pictures = tablePictures(session, kept.game)
    this.#turns = new PictureTurns(sendingShareOf(session))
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
    if (state) this.#table.reopen(JSON.parse(state))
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
    const { communityId, channelId = '' } = placeOf(this.kept.scope)
    return { id: this.kept.id, room: { community: communityId, channel: channelId } }
  }

  get notice(): TableNotice {
    const { id, kind, name } = this.kept
    const sitting = this.#table.seats.flatMap((player) => player?.account ?? [])
    const watching = this.#table.watchers.map(({ account }) => account)
    return { id, run: this.run, kind, name, seats: this.#table.seats.length, sitting, watching, changes: this.#changes }
  }

  get isDeserted() {
    return this.#table.watchers.length === 0 && this.#table.seats.every((player) => !player)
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

  /** A save that begins anew elsewhere: who sits there is decided by who comes. */
  async save(): Promise<KeptTable> {
    return { ...this.kept, people: this.#people, state: JSON.stringify(this.#table.save()) }
  }

  /** Whoever may no longer see the channel has no seat there either. */
  letGo() {
    const readers = this.#readers
    if (!readers) return
    for (const player of [...this.#table.seats, ...this.#table.watchers])
      if (player && !readers.has(player.account)) this.#table.leave(player.slot)
    for (const visitor of this.#visitors.values()) if (!readers.has(visitor.accountId)) visitor.isAway = true
  }

  /** Keeps how much time has gone by, too. */
  async keep() {
    this.#isKept = true
    await this.session.store.write([put(this.#storeKey, KeptTable, await this.save())])
  }

  async close() {
    this.dispose()
    await this.session.store.write([remove(this.#storeKey)])
  }

  /** Takes what a device says to the table. */
  take({ from, device, value }: Received<TableBox>) {
    if (!this.#readers?.has(from)) return
    const visitor = this.#visitor(from, device, value.visit)
    visitor?.line.open(value, Asked, (asked) => this.#answer(visitor, asked))
  }

  /** Nothing while the community isn't known yet. */
  get #readers() {
    const { communityId, channelId = '' } = placeOf(this.scope)
    const community = this.session.nodeOf(communityId)?.copy.communities.get(communityId)
    return community?.about && peopleReading(community, channelId)
  }

  get #storeKey() {
    return `${tablesKey}${this.scope}:${this.id}`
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
    const { communityId } = placeOf(this.kept.scope)
    return { slot: this.#slotOf(accountId), account: accountId, name: this.session.nameOf(communityId, accountId) }
  }

  #visitor(accountId: string, deviceId: string, visit: string) {
    const name = `${deviceId} ${visit}`
    const known = this.#visitors.get(name)
    if (known) return known
    const visits = this.#visits.get(accountId) ?? 0
    if (visits >= mostVisits) return undefined
    const { scope, id, run } = this
    const place = this.session.community(placeOf(scope).communityId)
    const line = TableLine.to(this.session.account, place, accountId, deviceId, {
      scope,
      id,
      run,
      visit,
      atTable: true,
    })
    if (!line) return undefined
    const visitor: Visitor = {
      accountId,
      deviceId,
      line,
      told: new Map(),
      answers: [],
      isAway: true,
      isNew: true,
    }
    this.#visitors.set(name, visitor)
    this.#visits.set(accountId, visits + 1)
    return visitor
  }

  #answer(visitor: Visitor, { what, number, intent, seen, picture, part }: Asked) {
    if (this.ended) return
    let refusal = ''
    try {
      this.#do(visitor, what, intent, seen)
    } catch (error) {
      refusal = refusalOf(error)
    }
    if (what === 'picture') {
      this.#turns.ask(visitor.accountId, { visitor, picture, part })
      this.#sendInTurn()
    }
    if (number === 0) return
    visitor.answers.push({ number, refusal })
    this.#tellSoon()
  }

  #do(visitor: Visitor, what: string, intent: string, seen: number) {
    const { accountId } = visitor
    switch (what) {
      case 'sit':
      case 'watch':
      case 'look':
        this.#endEarlierVisits(visitor)
        visitor.told.clear()
        visitor.isNew = true
        visitor.isAway = false
        // the watchers of a table that was taken up again come back by looking
        return this.join(accountId, what !== 'sit')
      case 'act':
        return this.act(accountId, intent, seen)
      case 'leave':
        visitor.isAway = true
        return this.leave(accountId)
    }
  }

  /** A device whose page was opened again listens to its new visit alone. */
  #endEarlierVisits({ accountId, deviceId, line }: Visitor) {
    for (const visitor of this.#visitors.values()) {
      if (visitor.accountId !== accountId || visitor.deviceId !== deviceId || visitor.line === line) continue
      visitor.isAway = true
      visitor.told.clear()
    }
  }

  #changed() {
    this.#changes++
    if (!this.#isStep) this.#isKept = false
    this.#tellSoon()
  }

  #tellSoon() {
    this.#isDue = true
    this.#sendInTurn()
  }

  /** What happens at the table goes first; pictures fill the time between. */
  async #sendInTurn() {
    if (this.#isSending) return this.#wake()
    this.#isSending = true
    while (!this.ended) {
      const untilTelling = this.#isDue ? this.#tellsFrom - performance.now() : Number.POSITIVE_INFINITY
      const wait = Math.min(untilTelling, this.#turns.wait)
      if (wait === Number.POSITIVE_INFINITY) break
      try {
        if (wait > 0) await this.#pause(wait)
        else if (untilTelling <= 0) await this.#tell()
        else await this.#sendPicture()
      } catch (error) {
        console.error(error)
      }
    }
    this.#isSending = false
  }

  /** Until the time is over or there is something new to send. */
  #pause(milliseconds: number) {
    return new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, milliseconds)
      this.#wake = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  /** Everybody is told of the same moment, which is stored: whatever happens meanwhile comes next time. */
  async #tell() {
    this.#isDue = false
    this.#tellsFrom = performance.now() + betweenTellingMs
    while (!this.#isKept) await this.keep()
    hint(this.session, 'table', this.scope, this.id)
    this.onListed()
    const waiting = [...this.#visitors.values()].filter(({ isAway, answers }) => !isAway || answers.length > 0)
    this.#tellsFrom += Math.max(0, waiting.length * forEachToldMs - betweenTellingMs)
    const views = new Map<string, Entries>()
    for (const { accountId } of waiting) if (!views.has(accountId)) views.set(accountId, this.#entriesFor(accountId))
    const moment = { views, changes: this.#changes }
    for (let at = 0; at < waiting.length; at += toldAtOnce)
      await this.#tellSome(waiting.slice(at, at + toldAtOnce), moment)
  }

  async #tellSome(visitors: readonly Visitor[], moment: Moment) {
    const sealed = await Promise.all(
      visitors.flatMap((visitor) => {
        const told = this.#toldTo(visitor, moment)
        return told ? visitor.line.seal(Told, told).then((box) => ({ visitor, box })) : []
      }),
    )
    for (const { visitor, box } of sealed) this.#send(visitor, box)
  }

  #toldTo(visitor: Visitor, { views, changes }: Moment): Told | undefined {
    const { accountId, told, isNew, isAway, answers } = visitor
    const view = views.get(accountId) ?? new Map()
    const { changed, unfinished } = isAway ? { changed: [], unfinished: false } : changesOf(told, view, mostBytes)
    if (unfinished) this.#isDue = true
    if (changed.length === 0 && answers.length === 0) return undefined
    visitor.answers = []
    visitor.isNew = false
    return { answers, changed, unfinished, anew: isNew, changes, now: Date.now(), ...noPicture }
  }

  async #sendPicture() {
    const { visitor, picture, part } = this.#turns.next()
    const found = await this.#pictures.part(picture, part)
    const nothing = {
      answers: [],
      changed: [],
      unfinished: false,
      anew: false,
      changes: this.#changes,
      now: Date.now(),
    }
    const box = await visitor.line.seal(Told, { ...nothing, ...found })
    this.#turns.onTheWay++
    this.#send(visitor, box).finally(() => {
      this.#turns.onTheWay--
      this.#sendInTurn()
    })
  }

  async #send(visitor: Visitor, box: TableBox) {
    const node = this.session.nodeOf(placeOf(this.scope).communityId)
    if (!node) return
    sendingShareOf(this.session).spend(box.box.length)
    const reached = await this.session.signals.send(node, fromTable, this.scope, box, visitor.deviceId)
    if (reached === 0) visitor.isAway = true
  }

  #entriesFor(accountId: string) {
    return entriesOf(this.#table.viewFor(this.#slotOf(accountId)), (reference) => this.#pictures.named(reference))
  }
}
