/**
 * The tables that other devices run: who sits there, and this person's view of those that they have joined. A table runs on the
 * page of the person who started it, its starter.
 */
import { CoreError, type Refusal } from '../../../src/core_bridge/native_core'
import { moveNotAllowed } from '../../../src/games/model/intents'
import { encodeTableView } from '../../../src/games/model/table_view'
import { part } from '../../../src/platform/part'
import { randomId } from '../../model/ids'
import { parseScope } from '../../model/kind'
import { inLine } from '../../model/names'
import type { Session } from '../../page/session'
import type { Received } from '../../page/signals'
import { largestGame, PictureBounds, pictureName } from './game_pictures'
import { hintScreens } from './hints'
import {
  fromTable,
  heartbeatMs,
  longestSilenceMs,
  mostTables,
  newTableId,
  type TableBox,
  type TableNotice,
  TableRequest,
  TableUpdate,
  tablesHere,
  toTable,
} from './model'
import { PictureFetches } from './picture_fetches'
import { onReadersChanged, settledReadersOf } from './readers'
import { tableHostOf } from './table_host'
import { TableLine } from './table_line'
import { ReceivedEntries, viewOf, withStoppedClock } from './view_entries'

const answerMs = 10_000
/** Changes that are on their way arrive within this time. Later they count as lost. */
const catchUpMs = 1000
/** The pause after making a view, as a multiple of the time that this took. So slow pages have time for other things. */
const pauseFactor = 4
/** Longer names of games are cut, since the list of tables has one line for each. */
const longestName = 200

const withShortName = (notice: TableNotice) => ({ ...notice, name: inLine(notice.name).slice(0, longestName) })

/**
 * The refusals that a table may send. Others are replaced, so that a manipulated page can't put its own texts on other people's
 * screens.
 */
const refusals: readonly Refusal[] = [
  'take a seat first',
  'no such entry',
  'no such card',
  'too large',
  "Taking back moves isn't part of this chess game.",
  'this table has no fog',
  'this table has no initiative tracker',
]

const closedError = () => new CoreError('the game connection is closed')

/** Identifies a table, also among those that other devices run under the same id. */
const keyOf = ({ scope, account, device, notice }: RemoteTable) => [scope, account, device, notice.id].join()

interface Waiting {
  answer(): void
  fail(error: CoreError): void
}

/** A table that another device runs. */
class RemoteTable {
  lastHeardAt = performance.now()
  #line: TableLine | undefined
  /** A new random id for each line, by which the starter's page tells it from earlier ones. */
  #visit = ''
  #nextRequest = 1
  readonly #entries = new ReceivedEntries()
  /** True while nothing was lost since the whole view came. */
  #isComplete = false
  /** How many of the table's changes this page has. */
  #changeCount = 0
  #clockDifferenceMs = 0
  #awaySince: number | undefined
  /** The view as JSON, as it was last made. */
  #view: string | undefined
  #hasChanged = false
  /** Before this time the screen isn't told of changes. */
  #nextHintAt = 0
  #isHintDue = false
  readonly #waiting = new Map<number, Waiting>()
  #pictures: PictureFetches
  /** Limits all pictures of this table together, since they come one by one. */
  readonly pictureBounds = new PictureBounds(largestGame)

  constructor(
    private readonly session: Session,
    readonly scope: string,
    /** The table's id on this device. Its starter's page may use another one: see `RemoteTables`. */
    readonly id: number,
    readonly account: string,
    readonly device: string,
    public notice: TableNotice,
  ) {
    this.#pictures = this.#newPictures()
  }

  get isAway() {
    return this.#awaySince !== undefined
  }

  /** Whether this device of this account runs the table. A device of another account may have the same id. */
  isRunBy({ from, device }: Pick<Received<unknown>, 'from' | 'device'>) {
    return this.account === from && this.device === device
  }

  get isJoined() {
    return [...this.notice.sitting, ...this.notice.watching].includes(this.session.me)
  }

  /** Undefined until the view has come. If nothing has asked for it yet, this does. */
  get view() {
    this.#refreshView()
    if (this.#view === undefined && this.isJoined && !this.#line) this.#askForView()
    return this.#view
  }

  shows(picture: string) {
    return [...this.#entries.values()].some((entry) => entry.includes(`asset:${picture}/`))
  }

  /** Handles a heartbeat from the starter's page. */
  handleNotice(notice: TableNotice) {
    const wasRestarted = notice.run !== this.notice.run
    this.notice = notice
    this.lastHeardAt = performance.now()
    const wasConnected = this.#line !== undefined
    if (wasRestarted) this.#closeLine()
    if (wasConnected && wasRestarted) this.#askForView()
    else if (wasConnected && notice.changes > this.#changeCount)
      this.session.after(catchUpMs, () => this.#catchUp(notice))
    this.showAway(false)
  }

  /** Finds out whether the starter's page is still there, if this page is at the table. */
  check() {
    if (this.#line && !this.isAway) this.#askForView()
  }

  /** Shows whether the starter's page is there. */
  showAway(isAway: boolean) {
    if (isAway === this.isAway) return
    this.#awaySince = isAway ? Date.now() : undefined
    this.#showChange()
  }

  /** Sends a request to the table. Resolves when the table has answered; the view is up to date then. */
  ask(what: string, more: Partial<Pick<TableRequest, 'intent' | 'seen'>> = {}) {
    const number = this.#nextRequest++
    return new Promise<void>((resolve, reject) => {
      const cancelTimeout = this.session.after(answerMs, () => {
        this.showAway(true)
        this.#waiting.get(number)?.fail(closedError())
      })
      const finish = () => {
        cancelTimeout()
        this.#waiting.delete(number)
      }
      this.#waiting.set(number, {
        answer() {
          finish()
          resolve()
        },
        fail(error) {
          finish()
          reject(error)
        },
      })
      this.#sendRequest({ what, number, intent: '', seen: 0, picture: '', part: 0, ...more })
    })
  }

  /** A picture of this table, by its digest. */
  fetch(picture: string) {
    return this.#pictures.fetch(picture)
  }

  handle({ value }: Received<TableBox>) {
    if (value.visit === this.#visit)
      this.#line?.open(value, TableUpdate, (update, missed) => this.#applyUpdate(update, missed))
  }

  /** The person has left, or the table has closed. */
  end() {
    this.#closeLine()
    this.#entries.clear()
    this.#hasChanged = false
    this.#view = undefined
  }

  /** Asks for the whole view. Without an answer the starter counts as away. */
  #askForView() {
    this.ask('look').catch(() => {})
  }

  #newPictures() {
    return new PictureFetches(this.session, (picture, part) =>
      this.#sendRequest({ what: 'picture', number: 0, intent: '', seen: 0, picture, part }),
    )
  }

  #closeLine() {
    this.#line = undefined
    this.#changeCount = 0
    this.#pictures.dispose()
    this.#pictures = this.#newPictures()
    for (const { fail } of [...this.#waiting.values()]) fail(closedError())
  }

  #catchUp({ run, changes }: TableNotice) {
    if (this.#line && run === this.notice.run && this.#changeCount < changes) this.#askForView()
  }

  #applyUpdate(update: TableUpdate, missed: boolean) {
    const { answers, changed, isFull, unfinished, changes, now } = update
    // while the entries are incomplete, the screen gets the view from before
    if (isFull || unfinished || missed) this.#refreshView()
    if (isFull) this.#entries.clear()
    for (const { name, value } of changed) {
      if (value === undefined) this.#entries.delete(name)
      else this.#entries.set(name, value)
    }
    this.lastHeardAt = performance.now()
    this.#clockDifferenceMs = Date.now() - now
    if (isFull) this.#isComplete = true
    else if (missed) {
      this.#isComplete = false
      // if the view is lost too, the next heartbeat shows that changes are missing
      this.#askForView()
    }
    if (this.#isComplete && changed.length > 0 && !unfinished) {
      this.#changeCount = changes
      this.#showChange()
    }
    for (const { number, refusal } of answers) {
      const waiting = this.#waiting.get(number)
      if (refusal) waiting?.fail(new CoreError(refusals.find((known) => known === refusal) ?? moveNotAllowed))
      else waiting?.answer()
    }
    this.#pictures.handle(update)
  }

  #showChange() {
    if (this.#entries.size === 0) return
    this.#hasChanged = true
    if (this.#isHintDue) return
    const pauseMs = this.#nextHintAt - performance.now()
    const sendHint = () => {
      this.#isHintDue = false
      hintScreens(this.session, 'table', this.scope, this.id)
    }
    if (pauseMs <= 0) return sendHint()
    this.#isHintDue = true
    this.session.after(pauseMs, sendHint)
  }

  /** Makes the view anew if something has changed. Not called for each change, since these come twenty times a second. */
  #refreshView() {
    if (!this.#hasChanged) return
    this.#hasChanged = false
    const from = performance.now()
    const { communityId, channelId = '' } = parseScope(this.scope)
    try {
      const latest = viewOf({ community: communityId, channel: channelId }, this.#entries, this.#clockDifferenceMs)
      const view = this.#awaySince === undefined ? latest : withStoppedClock(latest, this.#awaySince)
      const key = { ...view.key, id: this.id }
      this.#view = JSON.stringify(encodeTableView({ ...view, key, hostAway: this.isAway }))
    } catch (error) {
      // these entries aren't a valid view: keep the one before
      console.error(error)
    }
    const now = performance.now()
    this.#nextHintAt = now + (now - from) * pauseFactor
  }

  async #sendRequest(request: TableRequest) {
    const { session, scope, account, device } = this
    const { communityId } = parseScope(scope)
    const place = session.community(communityId)
    if (!this.#line) {
      this.#visit = randomId()
      const { id, run } = this.notice
      this.#line = TableLine.to(session.account, place, account, device, {
        scope,
        id,
        run,
        visit: this.#visit,
        isStarter: false,
      })
    }
    const box = await this.#line?.seal(TableRequest, request)
    const reached = box ? await session.signals.send(place.node, toTable, scope, box, device) : 0
    if (reached > 0) return
    this.showAway(true)
    this.#waiting.get(request.number)?.fail(closedError())
  }
}

/**
 * All tables that other devices have announced. Two devices may announce the same id, by chance or on purpose: then the second
 * table gets another id here.
 */
class RemoteTables {
  readonly #tables = new Map<string, RemoteTable>()
  /** Tables that the person left while their starter was away. */
  readonly #unsentLeaves = new Set<string>()

  constructor(private readonly session: Session) {
    session.signals.on(fromTable, (received) => {
      this.#tableRunBy(received, received.value.id)?.handle(received)
    })
    session.signals.on(tablesHere, (received) => {
      if (received.value.asks) return
      // wait until this device's own tables are loaded, since they keep their ids
      tableHostOf(session).loaded.then(() =>
        this.#handleList(received, received.value.tables.slice(0, mostTables).map(withShortName)),
      )
    })
    session.every(heartbeatMs / 2, () => this.#checkSilence())
    onReadersChanged(session, (communityId) => this.#closeOfNonReaders(communityId))
    // somebody who seems to be gone may only be invisible, and still run their tables
    session.presence.onGone = (userId) => {
      for (const table of this.#tables.values()) if (table.account === userId) table.check()
    }
  }

  find(scope: string, id: number) {
    return this.#tables.get(`${scope}:${id}`)
  }

  in(scope: string) {
    return [...this.#tables.values()].filter((table) => table.scope === scope)
  }

  /**
   * Fetches a picture from all tables that show it, and takes the first that is right. A starter may be away, or send a wrong
   * picture.
   */
  picture(digest: string) {
    const tables = [...this.#tables.values()].filter((table) => table.shows(digest))
    const found = tables.map(async (table) => {
      const picture = await table.fetch(digest)
      if (!picture || (await pictureName(picture)) !== digest) throw new CoreError('no such picture')
      table.pictureBounds.add(digest, picture)
      return picture
    })
    return Promise.any(found).catch(() => undefined)
  }

  async leave(table: RemoteTable) {
    await table.ask('leave').catch(() => {
      // the starter is away: leave now, and tell them when they are back
      this.#unsentLeaves.add(keyOf(table))
      this.#forget(table)
    })
    table.end()
  }

  #tableRunBy(starter: Received<unknown>, id: number) {
    return this.in(starter.scope).find((table) => table.notice.id === id && table.isRunBy(starter))
  }

  #freeId(scope: string, wanted: number) {
    let id = wanted
    while (this.find(scope, id) || tableHostOf(this.session).find(scope, id)) id = newTableId()
    return id
  }

  /** Handles a device's list of its tables. Those that are no longer in it have closed. */
  #handleList(starter: Received<unknown>, notices: readonly TableNotice[]) {
    const { scope, from, device } = starter
    // without the number of changes, which the screen's list doesn't show
    const shownList = () => JSON.stringify(this.in(scope).map(({ notice }) => ({ ...notice, changes: undefined })))
    const before = shownList()
    const listedIds = new Set(notices.map(({ id }) => id))
    for (const table of this.in(scope))
      if (table.isRunBy(starter) && !listedIds.has(table.notice.id)) this.#close(table)
    for (const notice of notices) {
      const table = this.#tableRunBy(starter, notice.id)
      const id = table?.id ?? this.#freeId(scope, notice.id)
      if (table) table.handleNotice(notice)
      else this.#add(new RemoteTable(this.session, scope, id, from, device, notice))
    }
    if (shownList() !== before) hintScreens(this.session, 'room', scope)
  }

  #add(table: RemoteTable) {
    this.#tables.set(`${table.scope}:${table.id}`, table)
    if (this.#unsentLeaves.delete(keyOf(table)) && table.isJoined) this.leave(table)
  }

  #close(table: RemoteTable) {
    // before the list changes, since the table's screen then closes
    if (table.isJoined) hintScreens(this.session, 'notice', table.scope, table.id, closedError().message)
    this.#forget(table)
    table.end()
  }

  /** People who were banned or have left never return to their tables. */
  #closeOfNonReaders(communityId: string) {
    for (const table of this.#tables.values()) {
      if (parseScope(table.scope).communityId !== communityId) continue
      if (settledReadersOf(this.session, table.scope)?.has(table.account) === false) this.#close(table)
    }
  }

  #checkSilence() {
    for (const table of this.#tables.values()) {
      if (performance.now() - table.lastHeardAt <= longestSilenceMs) continue
      if (table.isJoined) table.showAway(true)
      else this.#forget(table)
    }
  }

  #forget({ scope, id }: RemoteTable) {
    this.#tables.delete(`${scope}:${id}`)
    hintScreens(this.session, 'room', scope)
  }
}

export const remoteTablesOf = part((session: Session) => new RemoteTables(session))
