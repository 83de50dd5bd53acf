/**
 * What one page is sent. The page always has one question open (`news`); the feed answers it as soon as there is something new.
 *
 * For each scope that the account may read, the feed knows how far the page's copy goes, and sends what changed after that.
 * Rows that are sealed with a key which the device doesn't have are left out.
 */

import { decode } from '../../src/core_bridge/wire'
import { type Community, channelRights } from '../model/community'
import { channelScope, isHistory, parseScope } from '../model/kind'
import { channel, keyOfRow, member, membership, readMark, sealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import type { Copied, NewRow, News, ScopeNews, ShownStatus, Signal, Wanted } from '../protocol/node_operations'
import type { Communities } from './communities'
import type { SignedIn } from './connection'
import { Crowd, hasCrowd, signersOf } from './crowd'
import type { GroupedKeys } from './grouped_keys'
import { asNews, mostMissing, type RowPosition, type Rows, type StoredRow, sizeOf } from './rows'
import type { Share } from './shares'
import { Visibility } from './visibility'

/** About how many bytes go into one answer. A page applies that much without a visible pause. */
const mostAnswerBytes = 128 * 1024
/** If a community or channel takes more bytes than this, messages aside, it comes in parts. */
const mostStartBytes = 512 * 1024
const leastAnswerBytes = 8 * 1024
/** If an account's rows take more bytes than this, the keys among them follow in parts. */
const mostAccountBytes = 4 * 1024 ** 2
const firstAnswerBytes = 32 * 1024
/** If an answer takes longer than this to arrive, the next ones are shorter: other replies wait behind it on the same line. */
const slowAnswerMs = 1500
/** How many older messages a page gets with one request. */
const mostOlder = 2000
/** A new copy of a channel begins with up to this many unread messages. */
const firstMessages = 100
/** Among how many messages those are looked for that a device can read: it may lack the keys of hundreds of thousands. */
const mostLookedAt = 2000
/** How many bytes of signals may wait for the page's next question. */
export const mostSignalBytes = 4 * 1024 ** 2
/** About how many bytes a signal takes. */
const sizeOfSignal = ({ content }: Pick<Signal, 'content'>) => 100 + content.length
/** How many messages of a channel a page can get one by one, from before its copy. */
const mostSingle = 1000
/** About how many bytes of them go into one answer: each may have a hundred thousand reactions. */
const mostSingleBytes = 8 * 1024 ** 2

/** What the page has of one scope. */
interface Copy {
  /** The oldest message that was sent, by its birth. */
  from: number
  /** The oldest message that is still to be sent: `from` comes down to it, answer by answer. */
  wanted: number
  /** All changes up to this number were sent. */
  sentUpTo: number
  /** Messages older than `from` that the page asked for one by one, and those of them that are still to be sent. */
  readonly single: Set<number>
  readonly unsentSingles: Set<number>
  /** The whole scope is still to be sent. */
  needsAll: boolean
}

/** What was written in a channel, and its authors, who are sent first. */
interface Written {
  readonly communityId: string
  readonly authors: ReadonlySet<string>
  readonly news: ScopeNews
}

interface HeldKey {
  readonly communityId: string
  /** Every message that is sealed with the key has a higher birth. */
  readonly born: number
}

export class PageFeed {
  readonly visibility = new Visibility()
  readonly #copies = new Map<string, Copy>()
  /** Scopes that come in parts, with the last row that was sent. The next parts come after all other news. */
  readonly #inParts = new Map<string, RowPosition>()
  /** Large communities whose members the page doesn't have all yet. They come last. */
  readonly #crowds = new Map<string, Crowd>()
  /** The page notes which scopes it has only in part, and gets them in full if the connection is lost meanwhile. */
  #takesParts = false
  /** Waits until the page has all of its authors, whose profiles may be too many for one answer. */
  #written: Written | undefined
  /** The device's keys, by community and id. */
  readonly #keys = new Map<string, HeldKey>()
  /** Cache of keys of large channels; undefined if the device can't open one. */
  readonly #grouped = new Map<string, NamedKey | undefined>()
  /** Keys of large channels that the page has got already. */
  readonly #sentKeys = new Set<string>()
  /** Scopes with something to send. */
  readonly #due = new Set<string>()
  /** Scopes that the page has to delete, since it may no longer read them. */
  #closed: string[] = []
  #signals: Signal[] = []
  /** The index in `#signals` of the node's own signals, by number and scope: only the latest of each is sent. */
  readonly #fromNode = new Map<string, number>()
  #signalBytes = 0
  readonly #statuses = new Map<string, ShownStatus>()
  /** The open question is to be answered even if there is nothing new. */
  #mustAnswer = false
  /** The channel from which the page last asked for more: it comes before the others. */
  #requestedChannel = ''
  /** Answers the open question; undefined while the page has none. */
  #answer: (() => void) | undefined
  /** Counts the answers on this connection. */
  #answers = 0
  /** How many bytes of rows the next answer may have, and as many of signals: so neither holds up the other. */
  #answerBytes = firstAnswerBytes
  /** When the last answer was sent, if it had the full size: the time until the next question shows how fast the line is. */
  #fullAt: number | undefined

  constructor(
    readonly who: SignedIn,
    /** The memory that waiting signals take, as part of what this account may use. */
    readonly memory: Share,
    private readonly rows: Rows,
    private readonly communities: Communities,
    private readonly groupedKeys: GroupedKeys,
    /** Called when the feed opens or closes a scope. */
    private readonly setOpen: (scope: string, open: boolean) => void,
  ) {}

  get scopes(): Iterable<string> {
    return this.#copies.keys()
  }

  /**
   * Continues from what the page has. If that is newer than this node's latest change, the page has copied from a node whose
   * rows are lost, and gets everything in full. Returns how many keys and scopes the node had to go through.
   */
  begin({ after, copies, needsAll, skipped, membersLater = false }: Copied) {
    const { accountId } = this.who
    this.#takesParts = membersLater
    const canContinue = !needsAll && after <= this.rows.latest
    const copied = new Map(canContinue ? copies.map((copy) => [copy.scope, copy.from]) : [])
    for (const scope of skipped) copied.delete(scope)
    const keys = this.rows.stored(accountId, sealedKey)
    for (const row of keys) this.#holdKey(row)
    this.#open(accountId, after, copied)
    for (const { id } of this.rows.stored(accountId, membership)) {
      for (const scope of this.#readable(this.#joinedCommunity(id))) this.#open(scope, after, copied)
    }
    this.#closed = copies.flatMap(({ scope }) => (this.#copies.has(scope) ? [] : scope))
    return keys.length + this.#copies.size
  }

  /** The person's rights in a community have changed: opens and closes scopes accordingly. */
  review(communityId: string) {
    const readable = new Set(this.#readable(this.#joinedCommunity(communityId)))
    for (const scope of [...this.#copies.keys()]) {
      if (scope === this.who.accountId || parseScope(scope).communityId !== communityId || readable.has(scope)) continue
      this.#close(scope)
    }
    for (const scope of readable) if (!this.#copies.has(scope)) this.#open(scope)
  }

  /** The same for a single channel. */
  reviewChannel(scope: string) {
    const { communityId, channelId = '' } = parseScope(scope)
    const community = this.#joinedCommunity(communityId)
    const isOpen = community !== undefined && channelRights(community, channelId, this.who.accountId) !== 0
    if (isOpen === this.#copies.has(scope)) return
    if (isOpen) this.#open(scope)
    else this.#close(scope)
  }

  /** A scope has changed. The page hears of it with the next answer. */
  changed(scope: string) {
    if (this.#copies.has(scope)) this.#due.add(scope)
  }

  /** The account has a new key: its device may be able to read more from now on. */
  takeKey(rowId: string) {
    const row = this.rows.find(this.who.accountId, sealedKey, rowId)
    if (row) this.#holdKey(row)
  }

  #holdKey({ id, value, born }: StoredRow) {
    const { communityId = '', boxes = [], passedOn = [] } = value ? decode(sealedKey.codec, value) : {}
    if (![...boxes, ...passedOn].some(({ holder }) => holder === this.who.deviceId)) return
    this.#keys.set(`${communityId} ${keyOfRow(id)}`, { communityId, born })
    // keys of large channels are sealed to groups: one that couldn't be opened before may be readable with this key
    this.#grouped.clear()
  }

  /**
   * Queues a signal for the next answer. Returns false and drops it if too much is waiting: a signal is worth nothing later.
   * The node's own signals don't count, since a later one replaces the earlier one.
   */
  signal(signal: Signal) {
    const isFromNode = signal.from === ''
    if (isFromNode) {
      const name = `${signal.number} ${signal.scope}`
      const index = this.#fromNode.get(name) ?? this.#signals.length
      this.#fromNode.set(name, index)
      this.#signals[index] = signal
      return true
    }
    const size = sizeOfSignal(signal)
    if (this.#signalBytes + size > mostSignalBytes) return false
    this.#signalBytes += size
    this.#signals.push(signal)
    this.memory.resize(this.#signalBytes)
    return true
  }

  addStatus(userId: string, status: ShownStatus) {
    this.#statuses.set(userId, status)
  }

  /** The page asks for older messages of a channel, or for single ones. */
  want({ scope, older, births }: Wanted) {
    const copy = this.#copies.get(scope)
    if (!copy || copy.needsAll) return
    if (older > 0 && copy.wanted > 0) {
      const count = Math.min(older, mostOlder)
      const found = this.#readableBirths(scope, count, 0, copy.wanted)
      copy.wanted = found.births[count - 1] ?? found.lookedBackTo
    }
    for (const born of new Set(births)) {
      if (copy.single.size >= mostSingle) break
      copy.single.add(born)
      copy.unsentSingles.add(born)
    }
    this.#due.add(scope)
    this.#requestedChannel = scope
  }

  /** Resolves with the next answer, as soon as there is something new. */
  next() {
    // a page has one question open at a time: a second one replaces the first
    this.#answer?.()
    this.#measureLine()
    return new Promise<News>((resolve, reject) => {
      this.#answer = () => {
        try {
          resolve(this.#gather())
        } catch (error) {
          // fail this question alone, not the commit that caused the answer
          reject(error)
        }
      }
      this.answerIfNews()
    })
  }

  /**
   * Adapts the size of answers to the line. A page asks again as soon as it has an answer, so the time between shows how long
   * it took. Sizes are doubled and halved: pages with equal sizes share what was read from the database (`rows.changedAfter`).
   */
  #measureLine() {
    if (this.#fullAt === undefined) return
    const isSlow = performance.now() - this.#fullAt > slowAnswerMs
    this.#answerBytes = isSlow
      ? Math.max(this.#answerBytes / 2, leastAnswerBytes)
      : Math.min(this.#answerBytes * 2, mostAnswerBytes)
  }

  /** Answers the open question at once, or the next one if none is open. Returns the number of that answer. */
  flush() {
    this.#mustAnswer = true
    this.answerIfNews()
    return this.#mustAnswer ? this.#answers + 1 : this.#answers
  }

  /** Answers the open question if there is something to send. */
  answerIfNews() {
    const later = this.#inParts.size + this.#crowds.size
    const news = this.#due.size + this.#closed.length + this.#signals.length + this.#statuses.size + later
    if (!this.#answer || !(news > 0 || this.#written || this.#mustAnswer)) return
    const answer = this.#answer
    this.#answer = undefined
    answer()
  }

  #close(scope: string) {
    this.#copies.delete(scope)
    this.#due.delete(scope)
    this.#inParts.delete(scope)
    this.#crowds.delete(scope)
    if (this.#written?.news.scope === scope) this.#written = undefined
    this.#closed.push(scope)
    this.setOpen(scope, false)
  }

  /**
   * A community that the person is in. While it moves here, members are listed before their pages have come: that doesn't
   * count.
   */
  #joinedCommunity(communityId: string) {
    const { accountId } = this.who
    const community = this.communities.find(communityId)
    const isThere = community?.get(member, accountId) && this.rows.read(accountId, membership, communityId)
    return isThere ? community : undefined
  }

  #readable(community: Community | undefined) {
    const { accountId } = this.who
    if (!community) return []
    const channels = [...community.all(channel).keys()].filter(
      (channelId) => channelRights(community, channelId, accountId) !== 0,
    )
    return [community.id, ...channels.map((channelId) => channelScope(community.id, channelId))]
  }

  /**
   * Opens a scope: the page gets its news from now on. `copied` has the scopes of which the page has a copy, complete up to the
   * change `after`.
   */
  #open(scope: string, after = 0, copied: ReadonlyMap<string, number> = new Map()) {
    const from = copied.get(scope) ?? 0
    const missing = copied.has(scope) ? this.rows.countChanges(scope, after, mostMissing + 1) : 0
    const needsAll = !copied.has(scope) || missing > mostMissing
    this.#copies.set(scope, {
      from,
      wanted: from,
      sentUpTo: after,
      single: new Set(),
      unsentSingles: new Set(),
      needsAll,
    })
    if (needsAll || missing > 0) this.#due.add(scope)
    this.setOpen(scope, true)
  }

  /** Makes an answer of what is due, up to its size. What doesn't fit stays due. */
  #gather(): News {
    // account first, then communities, then the channel on the screen: each needs the ones before
    const depth = (scope: string) => {
      if (scope === this.who.accountId) return 0
      if (!scope.includes('/')) return 1
      return scope === this.#requestedChannel ? 2 : 3
    }
    const [part] = this.#inParts
    const [crowd] = this.#crowds
    const scopes: ScopeNews[] = []
    let roomForAuthors = mostStartBytes
    const sendWritten = () => {
      const { authors, news } = this.#takeWritten(roomForAuthors)
      for (const row of authors?.rows ?? []) roomForAuthors -= sizeOf(row)
      scopes.push(...[authors, news].filter((one) => one !== undefined))
    }
    sendWritten()
    const keys: NamedKey[] = []
    let bytesLeft = this.#answerBytes
    for (const scope of [...this.#due].sort((a, b) => depth(a) - depth(b))) {
      if (bytesLeft <= 0 || this.#written) break
      const copy = this.#copies.get(scope)
      if (!copy) continue
      const { needsAll } = copy
      const rows: StoredRow[] = []
      const take = (some: readonly StoredRow[]) => {
        for (const row of some) {
          bytesLeft -= sizeOf(row)
          rows.push(row)
        }
      }
      take(needsAll ? this.#startScope(scope, copy) : this.#changes(scope, copy, bytesLeft))
      if (bytesLeft > 0) take(this.#older(scope, copy, bytesLeft))
      this.#due.delete(scope)
      // what didn't fit goes to the end of the line
      const isAllSent = copy.sentUpTo >= this.rows.latest && copy.wanted >= copy.from && copy.unsentSingles.size === 0
      if (!isAllSent) this.#due.add(scope)
      const readable = rows.filter(({ sealedWith }) => this.#mayRead(scope, sealedWith))
      for (const { sealedWith } of readable) this.#addKeys(scope, sealedWith, keys)
      const news = this.#newsOf(scope, readable.map(asNews), { isFull: needsAll, from: copy.from })
      this.#written = { communityId: parseScope(scope).communityId, authors: this.#authorsOf(scope, readable), news }
      sendWritten()
    }
    // One part per answer comes after all other news. Somebody who waits for a flush doesn't wait for it.
    if (bytesLeft > 0 && !this.#written && !this.#mustAnswer) {
      if (part) scopes.push(this.#nextPart(...part))
      else if (crowd) scopes.push(this.#nextMembers(...crowd))
    }
    const closed = this.#closed
    const signals = this.#takeSignals()
    for (const signal of signals) this.#addKeys(signal.scope, this.groupedKeys.keyOf(signal), keys)
    const statuses = [...this.#statuses].map(([userId, status]) => ({ userId, status }))
    this.#closed = []
    this.#statuses.clear()
    this.#mustAnswer = false
    this.#fullAt = bytesLeft <= 0 || this.#signals.length > 0 ? performance.now() : undefined
    this.#answers++
    const complete = this.#due.size === 0 && !this.#written
    return { now: Date.now(), latest: this.rows.latest, complete, closed, scopes, signals, statuses, keys, starts: [] }
  }

  /** The signals for one answer. The rest waits: all in one piece could hold up other replies until the page gives up. */
  #takeSignals(): readonly Signal[] {
    let bytesLeft = this.#answerBytes
    const last = this.#signals.findIndex((signal) => {
      bytesLeft -= sizeOfSignal(signal)
      return bytesLeft <= 0
    })
    const taken = this.#signals.splice(0, last < 0 ? this.#signals.length : last + 1)
    for (const { from, content } of taken) if (from !== '') this.#signalBytes -= sizeOfSignal({ content })
    for (const [name, index] of this.#fromNode) {
      if (index < taken.length) this.#fromNode.delete(name)
      else this.#fromNode.set(name, index - taken.length)
    }
    this.memory.resize(this.#signalBytes)
    return taken
  }

  #newsOf(scope: string, rows: readonly NewRow[], { isFull = false, from = 0 } = {}): ScopeNews {
    // a community that comes in parts has a crowd, which is sent after them
    const members = this.#crowds.get(scope)?.totalWhileSending ?? (this.#inParts.has(scope) ? 1 : 0)
    return { scope, isFull, from, rows, members }
  }

  /** The authors of messages, where the page doesn't have all members yet. */
  #authorsOf(scope: string, written: readonly StoredRow[]): ReadonlySet<string> {
    const { communityId, channelId } = parseScope(scope)
    if (channelId === undefined || !this.#crowds.has(communityId)) return nobody
    const history = written.filter(({ kind }) => isHistory(kind))
    const keyOf = (keyId: string) =>
      this.rows.read(this.who.accountId, sealedKey, keyId) ?? this.#groupedKey(scope, keyId)?.key
    return signersOf(history, keyOf)
  }

  /** Takes the authors that the page lacks, up to a size, and with the last of them what they have written. */
  #takeWritten(size: number): { readonly authors?: ScopeNews | undefined; readonly news?: ScopeNews } {
    if (!this.#written) return {}
    const { communityId, authors, news } = this.#written
    const crowd = this.#crowds.get(communityId)
    const people = crowd?.introduce(authors, size) ?? []
    const ahead = people.length > 0 ? this.#newsOf(communityId, people.map(asNews)) : undefined
    if (crowd?.hasIntroduced(authors) === false) return { authors: ahead }
    this.#written = undefined
    return { authors: ahead, news }
  }

  /** The next part of a large community's members. */
  #nextMembers(communityId: string, crowd: Crowd) {
    const rows = crowd.next()
    if (crowd.totalWhileSending === 0) this.#crowds.delete(communityId)
    return this.#newsOf(communityId, rows)
  }

  /**
   * Sends a scope in full. In a channel that is everything but messages; unread ones follow with the same or the next answer.
   */
  #startScope(scope: string, copy: Copy) {
    const { latest } = this.rows
    const { communityId, channelId } = parseScope(scope)
    copy.needsAll = false
    copy.sentUpTo = latest
    if (channelId !== undefined) {
      const { accountId } = this.who
      const { since = 0 } = this.communities.find(communityId)?.get(member, accountId) ?? {}
      const read = Math.max(since, this.rows.read(accountId, readMark, scope)?.upTo ?? 0)
      copy.from = latest + 1
      copy.wanted = this.#readableBirths(scope, firstMessages, read + 1, copy.from).births.at(-1) ?? copy.from
    }
    if (scope === this.who.accountId) return this.#startAccount(scope, copy)
    if (!this.#takesParts) return this.rows.settings(scope)
    const community = channelId === undefined ? this.communities.find(scope) : undefined
    if (!community || !hasCrowd(community)) {
      const all = this.rows.settings(scope)
      if (all.reduce((size, row) => size + sizeOf(row), 0) <= mostStartBytes) return all
    }
    const settings = this.#settingsAfter(scope, { kind: 0, id: '' }, mostStartBytes)
    if (!community) return settings
    const crowd = new Crowd(scope, this.communities, this.rows)
    this.#crowds.set(scope, crowd)
    return [...settings, ...crowd.first(this.who.accountId, mostStartBytes)]
  }

  #settingsAfter(scope: string, after: RowPosition, size: number) {
    const { rows, last } = this.rows.settingsAfter(scope, after, size)
    if (last) this.#inParts.set(scope, last)
    else this.#inParts.delete(scope)
    return rows
  }

  #nextPart(scope: string, after: RowPosition) {
    const rows = this.#settingsAfter(scope, after, this.#answerBytes)
    return this.#newsOf(scope, rows.map(asNews), { from: this.#copies.get(scope)?.from ?? 0 })
  }

  /**
   * Sends the account's rows, deleted ones too: after a restore, pages compare them with their own to see what was changed since
   * (`NodeCopy.#mergeDecisions`). Only keys may follow later, of which other people can cause any number.
   */
  #startAccount(scope: string, copy: Copy) {
    const { rows } = this.rows.changedAfter(scope, 0, Number.POSITIVE_INFINITY)
    if (rows.reduce((size, row) => size + sizeOf(row), 0) <= mostAccountBytes) return rows
    // the next answers begin with the first change again: they bring the keys, and the other rows a second time
    copy.sentUpTo = 0
    return rows.filter(({ kind }) => kind !== sealedKey.number)
  }

  /** What changed since the last answer, as far as the page has copied the channel. */
  #changes(scope: string, copy: Copy, size: number) {
    const { rows, upTo } = this.rows.changedAfter(scope, copy.sentUpTo, size)
    copy.sentUpTo = upTo
    return [
      ...this.#singles(scope, copy),
      ...rows.filter(({ kind, born }) => !isHistory(kind) || born >= copy.from || copy.single.has(born)),
    ]
  }

  /** The next of the messages that the page asked for one by one, with their reactions. */
  #singles(scope: string, { unsentSingles }: Copy) {
    const rows: StoredRow[] = []
    let bytesLeft = mostSingleBytes
    for (const born of unsentSingles) {
      if (bytesLeft <= 0) break
      unsentSingles.delete(born)
      for (const row of this.rows.history(scope, born, born + 1)) {
        rows.push(row)
        bytesLeft -= sizeOf(row)
      }
    }
    return rows
  }

  /** Older messages that the page asked for, newest first. */
  #older(scope: string, copy: Copy, size: number) {
    if (copy.wanted === copy.from) return []
    const { rows, from } = this.rows.historyBefore(scope, copy.wanted, copy.from, size)
    copy.from = from
    return rows
  }

  /**
   * Whether the device can read a row. Reactions, and edits under a new key, are sealed twice: the key of the message comes
   * first.
   */
  #mayRead(scope: string, sealedWith: string | null) {
    const [keyId] = sealedWith?.split(' ') ?? []
    return keyId === undefined || this.#holds(scope, keyId) || this.#groupedKey(scope, keyId) !== undefined
  }

  /** Keys are looked up by community too: another community could use the same id for another key. */
  #holds(scope: string, keyId: string) {
    return this.#keys.has(`${parseScope(scope).communityId} ${keyId}`)
  }

  #groupedKey(scope: string, keyId: string) {
    const { communityId } = parseScope(scope)
    const name = `${communityId} ${keyId}`
    if (this.#grouped.has(name)) return this.#grouped.get(name)
    const found = this.groupedKeys.find(communityId, keyId, (holder) => this.#holds(scope, holder))
    this.#grouped.set(name, found)
    return found
  }

  /** Adds the keys of large channels that the page needs for a row or signal and doesn't have yet. */
  #addKeys(scope: string, sealedWith: string | null, keys: NamedKey[]) {
    for (const keyId of sealedWith?.split(' ') ?? []) {
      const name = `${parseScope(scope).communityId} ${keyId}`
      const key = this.#sentKeys.has(name) || this.#holds(scope, keyId) ? undefined : this.#groupedKey(scope, keyId)
      if (!key) continue
      this.#sentKeys.add(name)
      keys.push(key)
    }
  }

  /**
   * The births of the newest messages that the device can read, newest first: at most `count`, between `from` and `before`.
   * `lookedBackTo` is 0 if there are no more, else the page has to ask again from there.
   */
  #readableBirths(scope: string, count: number, from: number, before: number) {
    const { communityId, channelId = '' } = parseScope(scope)
    const encrypted = this.communities.find(communityId)?.get(channel, channelId)?.encrypted
    let firstKey = before
    for (const key of this.#keys.values()) {
      if (key.communityId === communityId && key.born < firstKey) firstKey = key.born
    }
    const births: number[] = []
    let lookedAt = 0
    for (const { born, sealedWith } of this.rows.births(scope, encrypted ? Math.max(from, firstKey) : from, before)) {
      if (this.#mayRead(scope, sealedWith)) births.push(born)
      if (births.length === count || ++lookedAt === mostLookedAt) return { births, lookedBackTo: born }
    }
    return { births, lookedBackTo: 0 }
  }
}

const nobody: ReadonlySet<string> = new Set()
