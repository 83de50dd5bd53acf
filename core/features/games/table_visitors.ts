/**
 * The devices that have come to a table which this device runs. Each gets the changes of its person's own view, so it never
 * gets hidden cards of others.
 */
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'
import type { Received } from '../../page/signals'
import {
  type Answer,
  fromTable,
  heartbeatMs,
  longestSilenceMs,
  type TableBox,
  TableRequest,
  TableUpdate,
} from './model'
import { PictureTurns, sendingShareOf } from './picture_turns'
import { TableLine } from './table_line'
import type { TablePictures } from './table_pictures'
import { changesOf, type Entries } from './view_entries'

export const sendEveryMs = 50
/** For each visitor, the pause between two rounds grows by this, since the node accepts only so many signals a minute. */
const pauseForEachMs = 4
/** The size of a message with changes. Ten of them fit into one request to the node. */
const mostBytes = 64 * 1024
const sentAtOnce = 10
/** The least time between two whole views for devices of one person. Changes are sent at once. */
const betweenViewsMs = 1000
/** Visits that each person may have. Each reload of their page is a new one. */
const mostVisits = 1000
/** Pages use much shorter ids for their visits. The limit exists because each id is stored. */
const longestVisitId = 100

interface VisitedTable {
  readonly scope: string
  readonly id: number
  readonly run: string
  /** The number of changes so far. */
  readonly changes: number
  do(accountId: string, request: TableRequest): void
  storeChanges(): Promise<void>
  entriesFor(accountId: string): Entries
}

interface Visitor {
  readonly accountId: string
  readonly deviceId: string
  readonly line: TableLine
  /** The entries that the page already has. */
  readonly sent: Map<string, string>
  readonly answers: Answer[]
  /** True if the page gets no changes, because it isn't at the table, or signals don't reach it. */
  isAway: boolean
  /** True while the page is at the table: it has come, and has neither left nor been opened again. */
  isAtTable: boolean
  /** True if the next update begins the whole view. */
  startsView: boolean
  /** True while the page waits for its whole view. */
  waitsForView: boolean
}

interface Moment {
  /** By account. */
  readonly views: ReadonlyMap<string, Entries>
  /** The number of answers that each visitor had at this moment. */
  readonly answered: ReadonlyMap<Visitor, number>
  readonly changes: number
  /** True if every visitor gets a message, to find out whether it reaches them. */
  readonly isHeartbeat: boolean
}

const noChanges = { answers: [], changed: [], unfinished: false, isFull: false }
const noPicture = { picture: '', part: 0, parts: 0, bytes: new Uint8Array() }

const refusalOf = (error: unknown) => {
  if (!(error instanceof CoreError)) console.error(error)
  return messageOf(error)
}

/** Whether a request asks for the whole view, and for all changes from then on. */
export const wantsView = (what: string) => what === 'sit' || what === 'watch' || what === 'look'

export class TableVisitors extends Owner {
  readonly #visitors = new Map<string, Visitor>()
  /** The number of visits by account. */
  readonly #visits = new Map<string, number>()
  /** When each account was last sent a whole view. */
  readonly #viewSentAt = new Map<string, number>()
  /** When something last came from each account, or reached it. */
  readonly #lastContactAt = new Map<string, number>()
  /** Since when this page has been connected without a break. */
  #connectedSince = performance.now()
  #heartbeatAt = performance.now()
  readonly #pictureTurns: PictureTurns<Visitor>
  #areChangesDue = false
  #isHeartbeatDue = false
  /** Before this time no changes are sent. */
  #nextSendAt = 0
  #isSending = false
  /** Ends the pause between two messages. */
  #wake = () => {}

  constructor(
    private readonly session: Session,
    private readonly table: VisitedTable,
    private readonly pictures: TablePictures,
  ) {
    super()
    this.#pictureTurns = new PictureTurns(sendingShareOf(session))
  }

  handle({ from, device, value }: Received<TableBox>) {
    const visitor = this.#visitor(from, device, value.visit)
    visitor?.line.open(value, TableRequest, (request) => this.#handleRequest(visitor, request))
  }

  /** Sends nothing more to people who can no longer see the channel. */
  keepOnly(readers: ReadonlySet<string>) {
    for (const visitor of this.#visitors.values()) if (!readers.has(visitor.accountId)) this.#stopSending(visitor)
  }

  /**
   * Whether somebody is still at the table. After this page was closed or offline, or its computer slept, they have time to
   * come back.
   */
  isThere(accountId: string) {
    const since = Math.max(this.#connectedSince, this.#lastContactAt.get(accountId) ?? 0)
    return performance.now() - since <= longestSilenceMs
  }

  sendHeartbeat() {
    const now = performance.now()
    const hasSlept = now - this.#heartbeatAt > 2 * heartbeatMs
    if (hasSlept || !this.#node?.sync.isCurrent) this.#connectedSince = now
    this.#heartbeatAt = now
    // people who are away return with a "look"
    for (const visitor of this.#visitors.values()) if (!this.isThere(visitor.accountId)) this.#stopSending(visitor)
    this.#isHeartbeatDue = true
    this.sendSoon()
  }

  sendSoon() {
    this.#areChangesDue = true
    this.#sendInTurn()
  }

  #visitor(accountId: string, deviceId: string, visit: string) {
    const name = `${deviceId} ${visit}`
    const known = this.#visitors.get(name)
    if (known) return known
    const visits = this.#visits.get(accountId) ?? 0
    if (visits >= mostVisits || visit.length > longestVisitId) return undefined
    const { scope, id, run } = this.table
    const place = this.session.community(parseScope(scope).communityId)
    const ends = { scope, id, run, visit, isStarter: true }
    const line = TableLine.to(this.session.account, place, accountId, deviceId, ends)
    if (!line) return undefined
    const state = { isAway: true, isAtTable: false, startsView: true, waitsForView: false }
    const visitor = { accountId, deviceId, line, sent: new Map(), answers: [], ...state }
    this.#visitors.set(name, visitor)
    this.#visits.set(accountId, visits + 1)
    return visitor
  }

  #handleRequest(visitor: Visitor, request: TableRequest) {
    if (this.ended) return
    const { what, number, picture, part } = request
    this.#lastContactAt.set(visitor.accountId, performance.now())
    if (wantsView(what)) this.#startVisitInTurn(visitor)
    if (what === 'leave') this.#stopSending(visitor)
    if (what === 'picture') {
      this.#pictureTurns.ask(visitor.accountId, { visitor, picture, part })
      this.#sendInTurn()
    }
    let refusal = ''
    try {
      this.table.do(visitor.accountId, request)
    } catch (error) {
      refusal = refusalOf(error)
    }
    if (number === 0) return
    visitor.answers.push({ number, refusal })
    this.sendSoon()
  }

  #stopSending(visitor: Visitor) {
    visitor.isAway = true
    visitor.isAtTable = false
    visitor.waitsForView = false
  }

  /**
   * Sends a visitor the whole view, after a pause if the same person has just had one. Otherwise one person could use up all
   * that this device may send.
   */
  #startVisitInTurn(visitor: Visitor) {
    const now = performance.now()
    const remainingMs = (this.#viewSentAt.get(visitor.accountId) ?? Number.NEGATIVE_INFINITY) + betweenViewsMs - now
    if (remainingMs <= 0) {
      this.#viewSentAt.set(visitor.accountId, now)
      return this.#startVisit(visitor)
    }
    if (visitor.waitsForView) return
    visitor.waitsForView = true
    this.after(remainingMs, () => {
      if (!visitor.waitsForView) return
      visitor.waitsForView = false
      this.#startVisitInTurn(visitor)
      this.sendSoon()
    })
  }

  /** Begins a visit. Earlier visits of the same device end, since its page was opened again. */
  #startVisit(visitor: Visitor) {
    const { accountId, deviceId } = visitor
    for (const earlier of this.#visitors.values()) {
      if (earlier.accountId !== accountId || earlier.deviceId !== deviceId) continue
      earlier.isAway = true
      earlier.isAtTable = false
      earlier.sent.clear()
    }
    visitor.isAtTable = true
    visitor.startsView = true
    visitor.isAway = false
  }

  /** Sends changes as soon as they are due, and parts of pictures in the time between. */
  async #sendInTurn() {
    if (this.#isSending) return this.#wake()
    this.#isSending = true
    while (!this.ended) {
      const untilUpdate = this.#areChangesDue ? this.#nextSendAt - performance.now() : Number.POSITIVE_INFINITY
      const wait = Math.min(untilUpdate, this.#pictureTurns.waitMs)
      if (wait === Number.POSITIVE_INFINITY) break
      try {
        if (wait > 0) await this.#pause(wait)
        else if (untilUpdate <= 0) await this.#sendUpdates()
        else await this.#sendPicture()
      } catch (error) {
        console.error(error)
      }
    }
    this.#isSending = false
  }

  /** Waits until the time is over, or until there is something new to send. */
  #pause(milliseconds: number) {
    return new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, milliseconds)
      this.#wake = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  /** Sends everybody their view of the same moment, after that was stored. Later changes follow in the next round. */
  async #sendUpdates() {
    this.#areChangesDue = false
    const from = performance.now()
    this.#nextSendAt = from + sendEveryMs
    const isHeartbeat = this.#isHeartbeatDue
    this.#isHeartbeatDue = false
    const waiting = [...this.#visitors.values()].filter(
      ({ isAway, isAtTable, answers }) => !isAway || answers.length > 0 || (isHeartbeat && isAtTable),
    )
    this.#nextSendAt = from + Math.max(sendEveryMs, waiting.length * pauseForEachMs)
    const views = new Map<string, Entries>()
    for (const { accountId } of waiting)
      if (!views.has(accountId)) views.set(accountId, this.table.entriesFor(accountId))
    const answered = new Map(waiting.map((visitor) => [visitor, visitor.answers.length]))
    const moment = { views, answered, changes: this.table.changes, isHeartbeat }
    await this.table.storeChanges()
    for (let at = 0; at < waiting.length; at += sentAtOnce)
      await this.#sendSome(waiting.slice(at, at + sentAtOnce), moment)
  }

  async #sendSome(visitors: readonly Visitor[], moment: Moment) {
    const sealed = await Promise.all(
      visitors.flatMap((visitor) => {
        const update = this.#updateFor(visitor, moment)
        return update ? visitor.line.seal(TableUpdate, update).then((box) => ({ visitor, box })) : []
      }),
    )
    for (const { visitor, box } of sealed) this.#send(visitor, box)
  }

  #updateFor(visitor: Visitor, { views, answered, changes, isHeartbeat }: Moment): TableUpdate | undefined {
    const { accountId, sent, startsView, isAway } = visitor
    const answers = visitor.answers.splice(0, answered.get(visitor))
    const view = views.get(accountId) ?? new Map()
    const { changed, unfinished } = isAway ? noChanges : changesOf(sent, view, mostBytes)
    if (unfinished) this.#areChangesDue = true
    if (changed.length === 0 && answers.length === 0 && !isHeartbeat) return undefined
    visitor.startsView = false
    return { answers, changed, unfinished, isFull: startsView, changes, now: Date.now(), ...noPicture }
  }

  async #sendPicture() {
    const { visitor, picture, part } = this.#pictureTurns.next()
    const found = await this.pictures.part(picture, part)
    const update = { ...noChanges, changes: this.table.changes, now: Date.now(), ...found }
    const box = await visitor.line.seal(TableUpdate, update)
    this.#pictureTurns.onTheWay++
    this.#send(visitor, box).finally(() => {
      this.#pictureTurns.onTheWay--
      this.#sendInTurn()
    })
  }

  get #node() {
    return this.session.nodeOf(parseScope(this.table.scope).communityId)
  }

  async #send(visitor: Visitor, box: TableBox) {
    const node = this.#node
    if (!node) return
    sendingShareOf(this.session).spend(box.box.length)
    const reached = await this.session.signals.send(node, fromTable, this.table.scope, box, visitor.deviceId)
    if (reached === 0) visitor.isAway = true
    else this.#lastContactAt.set(visitor.accountId, performance.now())
  }
}
