/** A home node: creates its parts, and lets features serve their operations. */
import { dirname } from 'node:path'
import { setImmediate as letOthersRun } from 'node:timers/promises'
import { errorReply } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { type Operation, Reply } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { decode, make } from '../../src/core_bridge/wire'
import { isId } from '../model/ids'
import { type Kind, officeScope } from '../model/kind'
import { activeDevices, type Profile, type SignedProfile } from '../model/profile'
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
/** Gets what the guard has found instead of the ids that led to it. */
type Handler<A, Asked, Found, R> = (args: Omit<A, keyof Asked & `${string}Id`>, found: Found, who: SignedIn) => R

/** A changed row. `value` is undefined if it was deleted, `former` if it is new. */
export interface Committed<T> {
  readonly scope: string
  readonly id: string
  readonly value: T | undefined
  readonly former: T | undefined
}

/** How long answers to changes are stored, for pages that send the same change again. */
const answersKeptMs = 30 * dayMs
/** Longer answers aren't stored. Only those to `keepDecisions` are so long, and making its changes again does no harm. */
const longestStoredAnswer = 1024

/** More than a page needs to move a community with all its files to another node. */
const requestsAMinute = 30_000
/** How many milliseconds of the node's time an account may use, so that nobody holds up others with expensive questions. */
const busyAMinute = 20_000

/**
 * How many feeds an account's pages may open. Each connection needs one, and the node then has to go through everything that the
 * account may read.
 */
const feedsAMinute = 60
/** A feed counts once more per this many communities of its account, and per this many keys and scopes. */
const communitiesAFeed = 500
const scopesAFeed = 2000

/** So many pages begin before their order is worked out again: after a restart thousands may wait. */
const beginInOneOrder = 10

const erasePauseMs = 10

/** More than anybody needs, even while arranging a community. */
const changesAMinute = 300
/**
 * How much one account may send in a day, in units of a community's storage. Moving a community here takes up to one unit of
 * files and another of messages, and may have to be repeated.
 */
const storagesADay = 4
/**
 * One address may send as much as this many accounts. Accounts are free, so one person could otherwise fill the disk for
 * everybody.
 */
const accountsAtAddress = 4

/** How many people's profiles one account may bring into communities. */
const peopleADay = 1000
/** Enough for a school whose pupils all join at once. */
const peopleFromAddress = 20_000

/** About how much memory a new community takes. */
const newCommunityBytes = 8 * 1024

/** Thrown within a change to undo it; carries the refusal to the page. */
class Refused extends CoreError {
  constructor(readonly reply: Uint8Array) {
    super()
  }
}

export class HomeNode {
  /** The operations that pages ask on their connections. */
  readonly table = new OperationTable<Connection>()
  /** The connections that are signed in. */
  readonly signedIn = new Set<Connection>()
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
  /** The memory that people make the node use: for questions, answers that they haven't read yet, and unfinished uploads. */
  readonly memory = new Shares({ whole: 256 * 1024 ** 2, each: 32 * 1024 ** 2, uncountedUpTo: 16 * 1024 })
  readonly uploads = new Uploads(this.memory)
  readonly turns = new Turns()
  /** The folder with all of the node's data. */
  readonly folder: string
  /** Pages that wait for `#turnToBegin`. */
  readonly #toBegin = new Set<{ readonly who: SignedIn; readonly go: () => void }>()
  readonly #presence: PresenceBroadcast
  /** The operations that pages send with `passOn`: those that change rows, and all others. */
  readonly #changing = new OperationTable<SignedIn>()
  readonly #answering = new OperationTable<SignedIn>()
  /** The numbers of the operations that delete something. */
  readonly #removing = new Set<number>()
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
    this.news = new News(this.rows, this.communities, this.groupedKeys, (feed, communityId) =>
      this.#presence.openedCommunity(feed, communityId),
    )
    const listener = {
      written: (row: Written) => {
        this.communities.written(row)
        if (row.kind === about.number && !row.value) this.files.removeAll(row.scope)
      },
      undone: (rows: readonly Written[]) => this.communities.undone(rows),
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
      if (!value) this.#eraseRest()
    })
    this.#eraseRest()
  }

  /** Erases the rest of deleted communities in parts, so that large ones don't hold up others. */
  #eraseRest() {
    this.changes
      .make(() => this.rows.eraseMore(), { removes: true })
      .then((isMore) => isMore && setTimeout(() => this.#eraseRest(), erasePauseMs).unref(), console.error)
  }

  /**
   * Serves an operation that changes rows, for those whom its guard accepts. It runs within a commit, and only once, however
   * often it is sent with the same id.
   */
  change<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R>,
  ) {
    this.#changing.serve(betweenVersions(operation), (args, who) => handler(args, guard(this, args, who), who))
  }

  /** The same for an operation that deletes something: it works on a full disk too. */
  remove<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R>,
  ) {
    this.#removing.add(operation.number)
    this.change(operation, guard, handler)
  }

  /** Serves an operation that changes no rows. Its answers aren't stored: sent again, it runs again. */
  answer<A extends Asked, R, Asked, Found>(
    operation: Served<A, R>,
    guard: Guard<Asked, Found>,
    handler: Handler<A, Asked, Found, R | Promise<R>>,
  ) {
    this.#answering.serve(betweenVersions(operation), (args, who) => handler(args, guard(this, args, who), who))
  }

  /**
   * Answers a page's question. Refuses it if the account asks too much, and lets it wait if its address has used much of the
   * node's time.
   */
  async ask(operation: number, args: Uint8Array, connection: Connection) {
    const { accountId } = connection.signedIn ?? {}
    const who = { from: connection.from, accountId }
    const busy = `${accountId} keeps busy`
    try {
      if (accountId !== undefined) {
        this.rates.demand(`${accountId} asks`, requestsAMinute, minuteMs, 'too many requests; slow down')
        // adds nothing yet: the time of the answer is counted afterwards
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

  /** A method of its own, so that tests can alter what a node answers. */
  #answer(operation: number, args: Uint8Array, connection: Connection) {
    return this.table.answer(operation, args, connection)
  }

  /** Serves an operation that needs the connection on which it is asked. The connection has to be signed in. */
  serve<A, R>(operation: Served<A, R>, handler: (args: A, connection: Connection, who: SignedIn) => R | Promise<R>) {
    this.table.serve(operation, (args, connection) => {
      if (!connection.signedIn) throw new CoreError('log in first')
      return handler(args, connection, connection.signedIn)
    })
  }

  /**
   * Calls `act` for every changed row of a kind, once the change is on the disk. What has to happen within the same commit must
   * be called where the change is made.
   */
  onCommitted<T>(kind: Kind<T>, act: (committed: Committed<T>) => void) {
    this.rows.tellsFormer.add(kind.number)
    const read = (value: Uint8Array | undefined) => value && decode(kind.codec, value)
    const listener = ({ scope, id, value, former }: Written) => {
      try {
        act({ scope, id, value: read(value), former: read(former) })
      } catch (error) {
        // the change is on the disk, so an error in a listener mustn't make it fail
        console.error(error)
      }
    }
    this.#listeners.set(kind.number, [...(this.#listeners.get(kind.number) ?? []), listener])
  }

  /**
   * Counts all bytes that one of somebody's changes contains, stored or not, and refuses too many in a day. Even the smallest
   * change takes some space, as does the answer to it.
   */
  countReceived({ accountId, from }: Pick<SignedIn, 'accountId' | 'from'>, contained: number) {
    const size = contained + longestStoredAnswer
    const tooMuch = "you've uploaded too much today; try again later"
    const most = storagesADay * this.settings.storageBytes
    this.rates.demand(`${accountId} brings`, most, dayMs, tooMuch, size)
    this.rates.demand(`${from} brings`, accountsAtAddress * most, dayMs, tooMuch, size)
  }

  /**
   * Refuses what would take too much memory: everything of a community except its messages stays there while the node runs.
   * The limit is for each address and day, not for each account, because accounts are free.
   */
  limitMemory({ from }: Pick<SignedIn, 'from'>, size: number) {
    const tooMuch = "you've uploaded too much today; try again later"
    if (size > 0) this.rates.demand(`${from} memory`, this.settings.storageBytes / 4, dayMs, tooMuch, size)
  }

  /**
   * The same for a profile that comes into a community, where everybody gets it. With its devices it takes about three times its
   * size. Without `person` it is the own one.
   */
  limitProfileMemory(
    who: Pick<SignedIn, 'from' | 'accountId'>,
    person: SignedProfile | undefined = this.accounts.find(who.accountId),
  ) {
    if (!person) return
    const tooMany = 'too many invites and friend requests; wait a minute'
    this.rates.demand(`${who.accountId} brings people`, peopleADay, dayMs, tooMany)
    this.rates.demand(`${who.from} brings people`, peopleFromAddress, dayMs, tooMany)
    this.limitMemory(who, 3 * person.content.length)
  }

  limitNewCommunity(who: Pick<SignedIn, 'from'>) {
    this.limitMemory(who, newCommunityBytes)
  }

  /** Adds an entry to a community's moderation log. */
  log(communityId: string, actorId: string, entry: Partial<LogEntry>) {
    const id = String(this.rows.latest + 1)
    this.rows.put(officeScope(communityId), logEntry, id, make(LogEntry, { actorId, at: Date.now(), ...entry }))
  }

  /** Signs out the devices that an account has removed. */
  dismissRemoved(accountId: string, profile: Profile) {
    const active = new Set(activeDevices(profile).map(({ id }) => id))
    for (const connection of this.signedIn) {
      const { signedIn } = connection
      if (signedIn?.accountId !== accountId || active.has(signedIn.deviceId)) continue
      connection.signedIn = undefined
      connection.close()
    }
  }

  /** Called when a page has disconnected. */
  leave(connection: Connection) {
    this.signedIn.delete(connection)
    // answers its last question, which is still open
    this.flush(connection)
    this.#stopReading(connection)
  }

  /**
   * Makes a page's feed answer with what was just committed. Returns the number of that answer; 0 if the page hasn't begun to
   * ask for news, since its first answer will contain everything. Call it after the commit: the page may have begun while that
   * was made.
   */
  flush({ feed }: Connection) {
    return feed?.flush() ?? 0
  }

  /**
   * When a page begins to ask for news, the node reads whole communities. So pages begin one after the other, with other
   * requests in between. Those from addresses that have used the least of the node's time come first.
   */
  #turnToBegin(who: SignedIn) {
    return new Promise<void>((go) => {
      if (this.#toBegin.add({ who, go }).size === 1) this.#letBegin()
    })
  }

  async #letBegin() {
    while (this.#toBegin.size > 0) {
      await letOthersRun()
      for (const next of this.turns.inOrder([...this.#toBegin]).slice(0, beginInOneOrder)) {
        next.go()
        await letOthersRun()
        this.#toBegin.delete(next)
      }
    }
  }

  #stopReading({ feed }: Connection) {
    if (!feed) return
    this.news.closeFeed(feed)
    this.#presence.disconnected(feed)
  }

  #serveNews() {
    this.serve(news, async ({ start }, connection, who) => {
      if (start) {
        const opening = `${who.accountId} opens feeds`
        const demandFeeds = (count: number) =>
          this.rates.demand(opening, feedsAMinute, minuteMs, 'too many requests; slow down', count)
        // first of all, because counting the communities takes time too
        demandFeeds(1)
        demandFeeds(Math.floor(this.rows.stored(who.accountId, membership).length / communitiesAFeed))
        const divergedAt = start.needsAll ? undefined : this.past.divergedAt(start.past)
        if (divergedAt !== undefined) return { ...noNews, divergedAt }
        await this.#turnToBegin(who)
        // the connection may have closed while it waited
        if (!this.signedIn.has(connection)) throw new CoreError('log in first')
        this.#stopReading(connection)
        const feed = this.news.openFeed(who, this.memory.share(who, connection.close))
        connection.feed = feed
        const scopesRead = this.turns.spend(who, () => feed.begin(start))
        this.rates.count(opening, minuteMs, Math.floor(scopesRead / scopesAFeed))
        this.#presence.connected(feed)
      }
      if (!connection.feed) throw new CoreError('say hello first')
      const answer = await connection.feed.next()
      return start ? { ...answer, starts: this.past.latestStarts } : answer
    })

    this.serve(flush, ({ wanted }, connection) => {
      // for each channel only the last entry counts: otherwise one question could ask for the whole history of a long channel
      for (const each of new Map(wanted.map((one) => [one.scope, one])).values()) connection.feed?.want(each)
      return this.flush(connection)
    })
  }

  #servePassedOn() {
    const find = this.database.prepare<[string], { reply: Buffer }>('SELECT reply FROM answers WHERE id = ?')
    const store = this.database.prepare('INSERT INTO answers (id, reply, at) VALUES (?, ?, ?)')

    this.serve(passOn, async ({ id, operation, args }, connection, who) => {
      if (!this.#changing.serves(operation)) {
        // 0: the page needn't wait for news, since nothing was changed
        return { reply: await this.#answering.answer(operation, args, who), answer: 0 }
      }
      this.rates.demand(`${who.accountId} changes`, changesAMinute, minuteMs, 'too many changes; wait a moment')
      this.countReceived(who, args.length)
      demand(isId(id), 'bad id')
      const answerId = `${who.accountId}/${id}`
      const make = () => {
        const stored = find.get(answerId)
        if (stored) return stored.reply
        const result = this.#changing.answerSync(operation, args, who)
        if (result[0] !== Reply.data) throw new Refused(result)
        if (result.length <= longestStoredAnswer) store.run(answerId, result, Date.now())
        return result
      }
      const reply = await this.changes.make(make, { removes: this.#removing.has(operation), who }).catch((error) => {
        if (error instanceof Refused) return error.reply
        throw error
      })
      return { reply, answer: this.flush(connection) }
    })
  }
}
