/** A home node: its parts, and how features join it. */
import { dirname } from 'node:path'
import { setImmediate as breath } from 'node:timers/promises'
import { errorReply } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { type Operation, Reply } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { decode, make } from '../../src/core_bridge/wire'
import { isId } from '../model/ids'
import { type Kind, officeScope } from '../model/kind'
import { activeDevices, type Profile } from '../model/profile'
import { about, LogEntry, logEntry, membership } from '../model/rows'
import { dayMs, hourMs, minuteMs } from '../model/times'
import { betweenVersions } from '../protocol/node_operation'
import { flush, news, noNews, passOn } from '../protocol/node_operations'
import { Accounts } from './accounts'
import { Changes } from './changes'
import { Communities } from './communities'
import type { Connection, SignedIn } from './connection'
import type { NodeDatabase } from './database'
import { Decisions } from './decisions'
import { Files } from './files'
import { GroupedKeys } from './grouped_keys'
import type { Guard } from './guards'
import { News } from './news'
import { NodePast } from './past'
import { People } from './people'
import { PresenceBroadcast } from './presence'
import { Profiles } from './profiles'
import { Rates } from './rates'
import { Relay } from './relay'
import { repeatEvery } from './repeat_every'
import { Rows, type Written } from './rows'
import { demand } from './rules'
import { settingsFrom } from './settings'
import { Shares } from './shares'
import { serveSignIn } from './sign_in'
import { serveSignals } from './signals'
import { Turns } from './turns'
import { dropUnusedKeys } from './unused_keys'
import { Uploads } from './upload'

type Served<A, R> = Pick<Operation<A, R>, 'number' | 'args' | 'result'>
/** It gets what the guard has found in place of the ids that led there. */
type Handler<A, Asked, Found, R> = (args: Omit<A, keyof Asked & `${string}Id`>, found: Found, who: SignedIn) => R

/** A row that was changed; without a value it was deleted, or wasn't there before. */
export interface Committed<T> {
  readonly scope: string
  readonly id: string
  readonly value: T | undefined
  readonly former: T | undefined
}

/** Answers of changes are repeated to pages that ask again within this time. */
const answersKeptMs = 30 * dayMs
/** Longer ones tell how decisions stand that were refused, and these may be made again. */
const largestKept = 16 * 1024

/** More than a page asks that carries a community with all its files to another node. */
const requestsAMinute = 30_000
/** Of the node's time, in milliseconds: nobody keeps others waiting with questions that are hard to answer. */
const busyAMinute = 20_000

/** A page begins once for each connection; the node then looks at everything that the account may read. */
const startsAMinute = 60
/** Whoever is in so many communities, or sees so many channels, more begins once less often. */
const communitiesAStart = 500
const channelsAStart = 2000

const betweenErasedMs = 10

/** Nobody arranges a community faster. */
const changesAMinute = 300
/** Whoever moves here brings a community's storage, and as much in words; what breaks off comes again. */
const storagesADay = 4
/** So many accounts' worth comes from one address: they are free, and a disk that is full is full for all. */
const bringersThere = 4

/** What the node has in mind of a community that has just begun, more or less. */
const begunBytes = 8 * 1024

/** Carries a refusal out of a change that it undoes. */
class Refused extends CoreError {
  constructor(readonly reply: Uint8Array) {
    super()
  }
}

export class HomeNode {
  /** What pages ask on their connections. */
  readonly table = new OperationTable<Connection>()
  /** Who is signed in. */
  readonly present = new Set<Connection>()
  readonly rows: Rows
  readonly past: NodePast
  readonly files: Files
  readonly accounts: Accounts
  readonly communities: Communities
  readonly groupedKeys: GroupedKeys
  readonly people: People
  readonly profiles: Profiles
  readonly news: News
  readonly changes: Changes
  readonly decisions: Decisions
  readonly rates: Rates
  readonly relay = new Relay()
  /** What people have the node keep in mind: questions, answers that they haven't read, files on their way. */
  readonly memory = new Shares({ whole: 256 * 1024 ** 2, each: 32 * 1024 ** 2, little: 16 * 1024 })
  readonly uploads = new Uploads(this.memory)
  readonly turns = new Turns()
  /** Where the node keeps everything. */
  readonly folder: string
  #lastToBegin: Promise<unknown> = Promise.resolve()
  readonly #presence: PresenceBroadcast
  readonly #changing = new OperationTable<SignedIn>()
  readonly #removing = new Set<number>()
  readonly #answering = new OperationTable<SignedIn>()
  readonly #listeners = new Map<number, ((written: Written) => void)[]>()

  constructor(
    private readonly database: NodeDatabase,
    readonly address: string,
    readonly settings = settingsFrom({}),
  ) {
    this.folder = dirname(database.name)
    this.rates = new Rates(settings.limitsPace)
    this.rows = new Rows(database)
    this.past = new NodePast(database, this.rows)
    this.files = new Files(database, settings.storageBytes)
    this.accounts = new Accounts(database)
    this.communities = new Communities(this.rows)
    this.groupedKeys = new GroupedKeys(this.rows)
    this.people = new People(this.rows, this.accounts, this.communities)
    this.news = new News(this.rows, this.communities, this.groupedKeys, (reader, communityId) =>
      this.#presence.met(reader, communityId),
    )
    const listener = {
      written: (row: Written) => {
        this.communities.written(row)
        if (row.kind === about.number && !row.value) this.files.removeAll(row.scope)
      },
      undone: (rows: readonly Written[]) => {
        for (const { scope } of rows) this.communities.forget(scope)
      },
      committed: (rows: readonly Written[]) => {
        this.news.committed(rows)
        for (const row of rows) for (const act of this.#listeners.get(row.kind) ?? []) act(row)
      },
    }
    this.changes = new Changes(database, this.rows, listener, this.turns)
    this.decisions = new Decisions(this)
    this.profiles = new Profiles(this)
    this.#presence = new PresenceBroadcast(this)
    this.#serveNews()
    this.#servePassedOn()
    serveSignIn(this)
    serveSignals(this)
    const forget = database.prepare('DELETE FROM answers WHERE at < ?')
    repeatEvery(dayMs, () => forget.run(Date.now() - answersKeptMs))
    setInterval(() => dropUnusedKeys(this).catch(console.error), hourMs).unref()
    this.onCommitted(about, ({ value }) => {
      if (!value) this.#eraseLeft()
    })
    this.#eraseLeft()
  }

  /** What is left of large communities that ended goes a part at a time: nobody waits for it. */
  #eraseLeft() {
    this.changes
      .make(() => this.rows.eraseMore(), true)
      .then((isMore) => isMore && setTimeout(() => this.#eraseLeft(), betweenErasedMs).unref(), console.error)
  }

  /**
   * Serves an operation that changes something, for those whom its guard lets: within a commit, and once however often it is
   * sent with the same id.
   */
  change<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R>,
  ) {
    this.#changing.serve(betweenVersions(operation), (args, who) => handler(args, guard(this, args, who), who))
  }

  /** The same for what takes something away: it works on a full disk too. */
  remove<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R>,
  ) {
    this.#removing.add(operation.number)
    this.change(operation, guard, handler)
  }

  /** Serves an operation that changes no row: it may run twice, and nobody asks for it again when the answer is lost. */
  answer<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R | Promise<R>>,
  ) {
    this.#answering.serve(betweenVersions(operation), (args, who) => handler(args, guard(this, args, who), who))
  }

  /** Answers a page's question. */
  async ask(operation: number, args: Uint8Array, connection: Connection) {
    const { accountId } = connection.signedIn ?? {}
    const who = { from: connection.from, accountId }
    const busy = `${accountId} keeps busy`
    try {
      if (accountId !== undefined) {
        this.rates.demand(`${accountId} asks`, requestsAMinute, minuteMs, 'too many requests; slow down')
        this.rates.demand(busy, busyAMinute, minuteMs, 'too many requests; slow down', 0)
      }
    } catch (error) {
      return errorReply(error)
    }
    const turn = this.turns.wait(who)
    if (turn) await turn
    const from = performance.now()
    const answer = this.turns.spend(who, () => this.#answer(operation, args, connection))
    if (accountId !== undefined) this.rates.count(busy, minuteMs, performance.now() - from)
    return answer
  }

  /** Whoever alters a node for a test does it here. */
  #answer(operation: number, args: Uint8Array, connection: Connection) {
    return this.table.answer(operation, args, connection)
  }

  /** Serves what concerns the connection itself that asks, of those who have signed in. */
  serve<A, R>(operation: Served<A, R>, handler: (args: A, connection: Connection, who: SignedIn) => R | Promise<R>) {
    this.table.serve(operation, (args, connection) => {
      if (!connection.signedIn) throw new CoreError('log in first')
      return handler(args, connection, connection.signedIn)
    })
  }

  /**
   * Acts on every row of a kind that was changed, once it is on the disk. What must happen within the same commit is called
   * where the change is made.
   */
  onCommitted<T>(kind: Kind<T>, act: (committed: Committed<T>) => void) {
    this.rows.tellsFormer.add(kind.number)
    const read = (value: Uint8Array | undefined) => value && decode(kind.codec, value)
    const listener = ({ scope, id, value, former }: Written) => {
      try {
        act({ scope, id, value: read(value), former: read(former) })
      } catch (error) {
        // the change is made, whatever becomes of what follows from it
        console.error(error)
      }
    }
    this.#listeners.set(kind.number, [...(this.#listeners.get(kind.number) ?? []), listener])
  }

  /** What somebody's changes bring, whatever the node keeps of it. */
  countReceived({ accountId, from }: SignedIn, size: number) {
    const tooMuch = "you've uploaded too much today; try again later"
    const most = storagesADay * this.settings.storageBytes
    this.rates.demand(`${accountId} brings`, most, dayMs, tooMuch, size)
    this.rates.demand(`${from} brings`, bringersThere * most, dayMs, tooMuch, size)
  }

  /** What communities are, but for what was written there, the node has in mind for as long as it runs. Accounts are free. */
  countMemory({ from }: Pick<SignedIn, 'from'>, size = begunBytes) {
    const tooMuch = "you've uploaded too much today; try again later"
    if (size > 0) this.rates.demand(`${from} in mind`, this.settings.storageBytes / 4, dayMs, tooMuch, size)
  }

  /** Notes what a moderator did. */
  log(communityId: string, actorId: string, entry: Partial<LogEntry>) {
    const id = String(this.rows.latest + 1)
    this.rows.put(officeScope(communityId), logEntry, id, make(LogEntry, { actorId, at: Date.now(), ...entry }))
  }

  /** Devices that an account has removed are signed out at once. */
  dismissRemoved(accountId: string, profile: Profile) {
    const active = new Set(activeDevices(profile).map(({ id }) => id))
    for (const connection of this.present) {
      const { signedIn } = connection
      if (signedIn?.accountId !== accountId || active.has(signedIn.deviceId)) continue
      connection.signedIn = undefined
      connection.close()
    }
  }

  /** A page that has gone asks for nothing more. */
  leave(connection: Connection) {
    this.present.delete(connection)
    // what it asked last is over
    this.flush(connection)
    this.#stopReading(connection)
  }

  /**
   * Has a page told what was just committed; says which answer that will be. Asked only then, since the page may have begun
   * to follow meanwhile: before it does, its first answer has everything.
   */
  flush({ feed }: Connection) {
    return feed?.flush() ?? 0
  }

  /** A page that begins is told whole communities: of those that come at once one does so at a time, and others between them. */
  #turnToBegin() {
    this.#lastToBegin = this.#lastToBegin.then(breath)
    return this.#lastToBegin
  }

  #stopReading({ feed }: Connection) {
    if (!feed) return
    this.news.leave(feed)
    this.#presence.left(feed)
  }

  #serveNews() {
    this.serve(news, async ({ start }, connection, who) => {
      if (start) {
        const demandStarts = (count: number) =>
          this.rates.demand(`${who.accountId} starts`, startsAMinute, minuteMs, 'too many requests; slow down', count)
        // first of all: to count the communities takes time too
        demandStarts(1)
        demandStarts(Math.floor(this.rows.stored(who.accountId, membership).length / communitiesAStart))
        const divergedAt = start.needsAll ? undefined : this.past.divergedAt(start.past)
        if (divergedAt !== undefined) return { ...noNews, divergedAt }
        await this.#turnToBegin()
        // it may have gone meanwhile
        if (!this.present.has(connection)) throw new CoreError('log in first')
        this.#stopReading(connection)
        connection.feed = this.news.feed(who, this.memory.share(who, connection.close))
        connection.feed.begin(start)
        const channels = [...connection.feed.scopes].length
        this.rates.count(`${who.accountId} starts`, minuteMs, Math.floor(channels / channelsAStart))
        this.#presence.came(connection.feed)
      }
      if (!connection.feed) throw new CoreError('say hello first')
      const told = await connection.feed.next()
      return start ? { ...told, starts: this.past.latestStarts } : told
    })

    this.serve(flush, ({ wanted }, connection) => {
      // a page wants something of each channel; in one question nobody goes back to the beginning of a long one
      for (const each of new Map(wanted.map((one) => [one.scope, one])).values()) connection.feed?.want(each)
      return this.flush(connection)
    })
  }

  #servePassedOn() {
    const find = this.database.prepare<[string], { reply: Buffer }>('SELECT reply FROM answers WHERE id = ?')
    const keep = this.database.prepare('INSERT INTO answers (id, reply, at) VALUES (?, ?, ?)')

    this.serve(passOn, async ({ id, operation, args }, connection, who) => {
      if (!this.#changing.serves(operation)) {
        return { reply: await this.#answering.answer(operation, args, who), answer: 0 }
      }
      this.rates.demand(`${who.accountId} changes`, changesAMinute, minuteMs, 'too many changes; wait a moment')
      this.countReceived(who, args.length)
      demand(isId(id), 'bad id')
      const answerId = `${who.accountId}/${id}`
      const make = () => {
        const known = find.get(answerId)
        if (known) return known.reply
        const made = this.#changing.answerSync(operation, args, who)
        if (made[0] !== Reply.data) throw new Refused(made)
        if (made.length <= largestKept) keep.run(answerId, made, Date.now())
        return made
      }
      const reply = await this.changes.make(make, this.#removing.has(operation), who).catch((error) => {
        if (error instanceof Refused) return error.reply
        throw error
      })
      return { reply, answer: this.flush(connection) }
    })
  }
}
