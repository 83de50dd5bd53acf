/**
 * One page's copy of the rows as the node has told it, and its open question. Rights decide which scopes are open to it;
 * of what is written there it gets all but rows under a key that its device lacks.
 */

import { decode } from '../../src/core_bridge/wire'
import { type Community, channelRights } from '../model/community'
import { channelScope, isHistory, parseScope } from '../model/kind'
import { channel, keyOfRow, member, membership, readMark, sealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import type { Copied, NewRow, News, ScopeNews, ShownStatus, Signal, Wanted } from '../protocol/node_operations'
import type { Communities } from './communities'
import type { SignedIn } from './connection'
import { Crowd, hasCrowd, speakersOf } from './crowd'
import type { GroupedKeys } from './grouped_keys'
import { asNews, type Rows, type StoredRow, sizeOf } from './rows'
import type { Share } from './shares'

/** A copy that lacks more begins anew. */
const mostMissing = 10_000
/** Bytes in one answer, more or less: a window takes them without standing still. */
const mostAtOnce = 128 * 1024
const leastAtOnce = 8 * 1024
const firstAtOnce = 32 * 1024
/** What is asked meanwhile waits behind an answer: it is shorter on a line on which it takes longer than this. */
const onItsWayMs = 1500
/** Older messages that a page gets for one question. */
const mostOlder = 2000
/** Unread messages with which a new copy of a channel begins. */
const firstMessages = 100
/** What waits for a page to ask again, in bytes. */
export const mostSignalBytes = 4 * 1024 ** 2
const signalOverhead = 100
const mostSingle = 1000

interface Copy {
  /** History was told from this birth on. */
  from: number
  /** The birth from which on it is to be told: it grows backwards, answer by answer. */
  wanted: number
  /** All changes up to this number were told. */
  sentUpTo: number
  /** Single messages from before, and those of them that are still to be told. */
  readonly single: Set<number>
  readonly unsentSingles: Set<number>
  needsAll: boolean
}

interface HeldKey {
  readonly communityId: string
  /** No message under the key is older. */
  readonly born: number
}

export class PageFeed {
  readonly #copies = new Map<string, Copy>()
  /** Large communities of which the page doesn't know everybody yet. */
  readonly #crowds = new Map<string, Crowd>()
  #membersLater = false
  /** By their communities and names. */
  readonly #keys = new Map<string, HeldKey>()
  /** Keys of large channels, as far as they were looked up: nothing where the device can't open them. */
  readonly #grouped = new Map<string, NamedKey | undefined>()
  readonly #sentKeys = new Set<string>()
  /** Scopes with something to tell. */
  readonly #due = new Set<string>()
  #closed: string[] = []
  #signals: Signal[] = []
  /** Where among them stands what the node itself says, by its kind and place. */
  readonly #fromNode = new Map<string, number>()
  #signalBytes = 0
  readonly #statuses = new Map<string, ShownStatus>()
  #mustAnswer = false
  /** The channel of which more was asked for last. */
  #lookedAt = ''
  #answer: (() => void) | undefined
  /** How many answers were given. */
  #answers = 0
  #atOnce = firstAtOnce
  /** When an answer went that was as long as it may be. */
  #fullAt: number | undefined

  constructor(
    readonly who: SignedIn,
    /** Holds the signals that wait for the page to ask again. */
    readonly memory: Share,
    private readonly rows: Rows,
    private readonly communities: Communities,
    private readonly groupedKeys: GroupedKeys,
    /** Told when a scope opens and closes. */
    private readonly follow: (scope: string, open: boolean) => void,
  ) {}

  get scopes(): Iterable<string> {
    return this.#copies.keys()
  }

  /** Takes over from what the page has; a page from the future had another node's rows under this address. */
  begin({ after, copies, needsAll, skipped, membersLater = false }: Copied) {
    const { accountId } = this.who
    this.#membersLater = membersLater
    const goesOn = !needsAll && after <= this.rows.latest
    const known = new Map(goesOn ? copies.map((copy) => [copy.scope, copy.from]) : [])
    for (const scope of skipped) known.delete(scope)
    for (const row of this.rows.stored(accountId, sealedKey)) this.#holdKey(row)
    this.#open(accountId, after, known)
    for (const { id } of this.rows.stored(accountId, membership)) {
      for (const scope of this.#readable(this.#openCommunity(id))) this.#open(scope, after, known)
    }
    this.#closed = copies.flatMap(({ scope }) => (this.#copies.has(scope) ? [] : scope))
  }

  /** Opens and closes the scopes of a community by the rights that the person has there now. */
  review(communityId: string) {
    const readable = new Set(this.#readable(this.#openCommunity(communityId)))
    for (const scope of [...this.#copies.keys()]) {
      if (scope === this.who.accountId || parseScope(scope).communityId !== communityId || readable.has(scope)) continue
      this.#close(scope)
    }
    for (const scope of readable) if (!this.#copies.has(scope)) this.#open(scope)
  }

  /** The same for one of its channels. */
  reviewChannel(scope: string) {
    const { communityId, channelId = '' } = parseScope(scope)
    const community = this.#openCommunity(communityId)
    const isOpen = community !== undefined && channelRights(community, channelId, this.who.accountId) !== 0
    if (isOpen === this.#copies.has(scope)) return
    if (isOpen) this.#open(scope)
    else this.#close(scope)
  }

  /** Something in a scope changed. */
  changed(scope: string) {
    if (this.#copies.has(scope)) this.#due.add(scope)
  }

  takeKey(rowId: string) {
    const row = this.rows.find(this.who.accountId, sealedKey, rowId)
    if (row) this.#holdKey(row)
  }

  #holdKey({ id, value, born }: StoredRow) {
    const { communityId = '', boxes = [], passedOn = [] } = value ? decode(sealedKey.codec, value) : {}
    if (![...boxes, ...passedOn].some(({ holder }) => holder === this.who.deviceId)) return
    this.#keys.set(`${communityId} ${keyOfRow(id)}`, { communityId, born })
    // what is sealed to a group is readable with the group's key
    this.#grouped.clear()
  }

  /**
   * False for a page that doesn't keep up: what is passed on is worth nothing later. What the node says takes no room from
   * others, nor they from it: the latest takes the place of what waits.
   */
  signal(signal: Signal) {
    if (signal.from === '') {
      const name = `${signal.number} ${signal.scope}`
      const index = this.#fromNode.get(name) ?? this.#signals.length
      this.#fromNode.set(name, index)
      this.#signals[index] = signal
      return true
    }
    const size = signal.content.length + signalOverhead
    if (this.#signalBytes + size > mostSignalBytes) return false
    this.#signalBytes += size
    this.#signals.push(signal)
    this.memory.resize(this.#signalBytes)
    return true
  }

  status(userId: string, status: ShownStatus) {
    this.#statuses.set(userId, status)
  }

  /** Tells more of a channel than its copy has. */
  want({ scope, older, births }: Wanted) {
    const copy = this.#copies.get(scope)
    if (!copy || copy.needsAll) return
    if (older > 0 && copy.wanted > 0) {
      copy.wanted = this.#countBack(scope, Math.min(older, mostOlder), 0, copy.wanted).born ?? 0
    }
    for (const born of new Set(births)) {
      if (copy.single.size >= mostSingle) break
      copy.single.add(born)
      copy.unsentSingles.add(born)
    }
    this.#due.add(scope)
    this.#lookedAt = scope
  }

  next() {
    // a page has one question open: an earlier one is over
    this.#answer?.()
    this.#measureLine()
    return new Promise<News>((resolve, reject) => {
      this.#answer = () => {
        try {
          resolve(this.#gather())
        } catch (error) {
          // it concerns this page alone, whoever's change it was that had something to tell
          reject(error)
        }
      }
      this.answerIfNews()
    })
  }

  /** The page asks for the next answer as soon as it has one. Few lengths let pages that ask for the same share the work. */
  #measureLine() {
    if (this.#fullAt === undefined) return
    const isSlow = performance.now() - this.#fullAt > onItsWayMs
    this.#atOnce = isSlow ? Math.max(this.#atOnce / 2, leastAtOnce) : Math.min(this.#atOnce * 2, mostAtOnce)
  }

  /** Has the page told everything at once, or as soon as it asks; says which answer that will be. */
  flush() {
    this.#mustAnswer = true
    this.answerIfNews()
    return this.#mustAnswer ? this.#answers + 1 : this.#answers
  }

  answerIfNews() {
    const news = this.#due.size + this.#closed.length + this.#signals.length + this.#statuses.size + this.#crowds.size
    if (!this.#answer || !(news > 0 || this.#mustAnswer)) return
    const answer = this.#answer
    this.#answer = undefined
    answer()
  }

  #close(scope: string) {
    this.#copies.delete(scope)
    this.#due.delete(scope)
    this.#crowds.delete(scope)
    this.#closed.push(scope)
    this.follow(scope, false)
  }

  /** A community that is being brought here has members before they come. */
  #openCommunity(communityId: string) {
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

  #open(scope: string, after = 0, known: ReadonlyMap<string, number> = new Map()) {
    const from = known.get(scope) ?? 0
    const missing = known.has(scope) ? this.rows.countChanges(scope, after, mostMissing + 1) : 0
    const anew = !known.has(scope) || missing > mostMissing
    this.#copies.set(scope, {
      from,
      wanted: from,
      sentUpTo: after,
      single: new Set(),
      unsentSingles: new Set(),
      needsAll: anew,
    })
    if (anew || missing > 0) this.#due.add(scope)
    this.follow(scope, true)
  }

  #gather(): News {
    // what somebody looks at comes right after what it needs
    const depth = (scope: string) => {
      if (scope === this.who.accountId) return 0
      if (!scope.includes('/')) return 1
      return scope === this.#lookedAt ? 2 : 3
    }
    const [crowd] = this.#crowds
    const scopes: ScopeNews[] = []
    const keys: NamedKey[] = []
    let room = this.#atOnce
    for (const scope of [...this.#due].sort((a, b) => depth(a) - depth(b))) {
      if (room <= 0) break
      const copy = this.#copies.get(scope)
      if (!copy) continue
      const { needsAll } = copy
      const rows: StoredRow[] = []
      const take = (some: readonly StoredRow[]) => {
        for (const row of some) {
          room -= sizeOf(row)
          rows.push(row)
        }
      }
      take(needsAll ? this.#begin(scope, copy) : this.#changes(scope, copy, room))
      if (room > 0) take(this.#older(scope, copy, room))
      this.#due.delete(scope)
      // what isn't told whole goes behind the others
      if (copy.sentUpTo < this.rows.latest || copy.wanted < copy.from) this.#due.add(scope)
      const readable = rows.filter(({ sealedWith }) => this.#mayRead(scope, sealedWith))
      for (const { sealedWith } of readable) this.#addKeys(scope, sealedWith, keys)
      scopes.push(...this.#authorsOf(scope, readable))
      scopes.push(this.#newsOf(scope, readable.map(asNews), { isFull: needsAll, from: copy.from }))
    }
    // nobody waits for them who waits for something else, and however much is written there they all come
    if (crowd && room > 0 && !this.#mustAnswer) scopes.push(this.#nextMembers(...crowd))
    const closed = this.#closed
    const signals = this.#signals
    const statuses = [...this.#statuses].map(([userId, status]) => ({ userId, status }))
    this.#closed = []
    this.#signals = []
    this.#fromNode.clear()
    this.#signalBytes = 0
    this.memory.resize(0)
    this.#statuses.clear()
    this.#mustAnswer = false
    this.#fullAt = room <= 0 ? performance.now() : undefined
    this.#answers++
    const complete = this.#due.size === 0
    return { now: Date.now(), latest: this.rows.latest, complete, closed, scopes, signals, statuses, keys, starts: [] }
  }

  #newsOf(scope: string, rows: readonly NewRow[], { isFull = false, from = 0 } = {}): ScopeNews {
    return { scope, isFull, from, rows, members: this.#crowds.get(scope)?.members ?? 0 }
  }

  /** Those who wrote something come before it. */
  #authorsOf(scope: string, written: readonly StoredRow[]) {
    const { communityId, channelId } = parseScope(scope)
    const crowd = channelId === undefined ? undefined : this.#crowds.get(communityId)
    if (!crowd) return []
    const said = written.filter(({ kind }) => isHistory(kind))
    const keyOf = (keyId: string) =>
      this.rows.read(this.who.accountId, sealedKey, keyId) ?? this.#groupedKey(scope, keyId)?.key
    const people = crowd.introduce(speakersOf(said, keyOf))
    return people.length > 0 ? [this.#newsOf(communityId, people.map(asNews))] : []
  }

  #nextMembers(communityId: string, crowd: Crowd) {
    const rows = crowd.next()
    if (crowd.members === 0) this.#crowds.delete(communityId)
    return this.#newsOf(communityId, rows)
  }

  /** A new copy has no history yet, and wants what wasn't read. */
  #begin(scope: string, copy: Copy) {
    const { latest } = this.rows
    const { communityId, channelId } = parseScope(scope)
    copy.needsAll = false
    copy.sentUpTo = latest
    if (channelId !== undefined) {
      const { accountId } = this.who
      const { since = 0 } = this.communities.find(communityId)?.get(member, accountId) ?? {}
      const read = Math.max(since, this.rows.read(accountId, readMark, scope)?.upTo ?? 0)
      copy.from = latest + 1
      copy.wanted = this.#countBack(scope, firstMessages, read + 1, copy.from).earliest ?? copy.from
    }
    // what devices decided they take back only where it was changed since, deletions too
    if (scope === this.who.accountId) return this.rows.changedAfter(scope, 0, Number.POSITIVE_INFINITY).rows
    const community = channelId === undefined && this.#membersLater ? this.communities.find(scope) : undefined
    if (!community || !hasCrowd(community)) return this.rows.settings(scope)
    const crowd = new Crowd(scope, this.communities, this.rows)
    this.#crowds.set(scope, crowd)
    return [...this.rows.settingsWithoutPeople(scope), ...crowd.first(this.who.accountId)]
  }

  #changes(scope: string, copy: Copy, size: number) {
    const { rows, upTo } = this.rows.changedAfter(scope, copy.sentUpTo, size)
    copy.sentUpTo = upTo
    const single = [...copy.unsentSingles].flatMap((born) => this.rows.history(scope, born, born + 1))
    copy.unsentSingles.clear()
    return [
      ...single,
      ...rows.filter(({ kind, born }) => !isHistory(kind) || born >= copy.from || copy.single.has(born)),
    ]
  }

  #older(scope: string, copy: Copy, size: number) {
    if (copy.wanted === copy.from) return []
    const { rows, from } = this.rows.historyBefore(scope, copy.wanted, copy.from, size)
    copy.from = from
    return rows
  }

  /** What belongs to an older message is sealed twice: that message's key decides. */
  #mayRead(scope: string, sealedWith: string | null) {
    const [keyId] = sealedWith?.split(' ') ?? []
    return keyId === undefined || this.#holds(scope, keyId) || this.#groupedKey(scope, keyId) !== undefined
  }

  /** Whether the device has a key of its own for a community: elsewhere another one may have the same name. */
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

  /** Keys that aren't the account's own rows come with what was written under them. */
  #addKeys(scope: string, sealedWith: string | null, keys: NamedKey[]) {
    for (const keyId of sealedWith?.split(' ') ?? []) {
      const name = `${parseScope(scope).communityId} ${keyId}`
      const key = this.#sentKeys.has(name) || this.#holds(scope, keyId) ? undefined : this.#groupedKey(scope, keyId)
      if (!key) continue
      this.#sentKeys.add(name)
      keys.push(key)
    }
  }

  /** The birth of a message so many before another, of those that the device can read, and that of the earliest found. */
  #countBack(scope: string, count: number, from: number, before: number) {
    const { communityId, channelId = '' } = parseScope(scope)
    const encrypted = this.communities.find(communityId)?.get(channel, channelId)?.encrypted
    let firstKey = before
    for (const key of this.#keys.values()) {
      if (key.communityId === communityId && key.born < firstKey) firstKey = key.born
    }
    let earliest: number | undefined
    let found = 0
    for (const { born, sealedWith } of this.rows.births(scope, encrypted ? Math.max(from, firstKey) : from, before)) {
      if (!this.#mayRead(scope, sealedWith)) continue
      earliest = born
      found++
      if (found === count) return { born, earliest }
    }
    return { born: undefined, earliest }
  }
}
