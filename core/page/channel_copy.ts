/**
 * The copy of what was written in one channel: an unbroken range up to the newest message. The device's store holds the whole
 * range, memory only its newest part. Older messages are loaded into memory when they are needed.
 */

import { bool, u64, type Value } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import type { Community } from '../model/community'
import { field, growing } from '../model/growing'
import { RowSet } from '../model/kind'
import { noContent, voteId } from '../model/rows'
import { isReactionOrVote, isVoteFor, longestOnItsWayMs, openReacted, openSaid, Reacted, Said } from '../model/said'
import type { Sealing } from '../model/sealing'
import type { NewRow } from '../protocol/node_operations'
import { put, remove, type Store } from './store'

const loadedAtOnce = 200
const searchedAtOnce = 1000
/** How many rows are opened at once. Between two batches the window can draw and react to the person. */
const openedAtOnce = 250
/** `unloadRead` keeps fewer messages than this in memory, unless the person has scrolled back further. */
const mostInMemory = 2000

export const CopiedRange = growing({
  /** The birth of the oldest message; 0 if the channel has no older ones. */
  from: field(1, u64),
  /** The birth of the newest message. */
  newest: field(2, u64),
  /** `prefetchRecent` has already fetched older messages of this channel. */
  ahead: field(3, bool),
  /** When the newest message was sent. */
  newestAt: field(4, u64),
})
export type CopiedRange = Value<typeof CopiedRange>

const noReactions: readonly Reacted[] = []

export class ChannelCopy {
  copiedRange: CopiedRange
  /** The channel's other rows: pins, tags, events. */
  readonly rows = new RowSet()
  /** Oldest first. */
  #said: Said[] = []
  readonly #byId = new Map<string, Said>()
  /** Single messages that are older than those in `#said`: pinned ones, and ones that newer messages answer. */
  readonly #single = new Map<string, Said>()
  /** The births of requested single messages, found or not. */
  readonly #requestedSingles = new Set<number>()
  readonly #replyCounts = new Map<string, number>()
  /** By the id of their message, because that is signed. Births come from the node, which may be altered. */
  readonly #reactions = new Map<string, readonly Reacted[]>()
  /** Memory holds all messages from this birth on. */
  #loaded: number
  /** How many messages `loadNewest` was last asked for. */
  #wanted = 0
  /** The ids of the latest deleted messages, from before the last resync. */
  #deleted: ReadonlySet<string> = new Set()
  /** One task runs after the other, so that old rows from the store never replace newer ones from the node. */
  #work: Promise<unknown> = Promise.resolve()

  constructor(
    readonly community: Community,
    readonly channelId: string,
    private readonly sealing: Sealing,
    private readonly store: Store,
    /** The beginning of all keys that the channel's history has in the store. */
    private readonly folder: string,
    range: CopiedRange,
  ) {
    this.copiedRange = range
    // nothing is loaded yet; `newest` is 0 if the range has no messages
    this.#loaded = Math.max(range.from, range.newest + 1)
  }

  /** After a resync, keeps the deletions of the former copy: a node that was restored from a backup has forgotten them. */
  async keepDeletionsOf(former: ChannelCopy) {
    const latest: IteratorResult<readonly Said[], void> = await former.stored().next()
    const deleted = (latest.value ?? []).flatMap(({ id, withdrawn }) => (withdrawn ? id : []))
    this.#deleted = new Set([...former.#deleted, ...deleted])
  }

  get(messageId: string) {
    return this.#byId.get(messageId) ?? this.#single.get(messageId)
  }

  /** How many messages the thread of a message has. */
  replyCount(messageId: string) {
    return this.#replyCounts.get(messageId) ?? 0
  }

  /** The reactions to a message. Votes are left out if they are for an earlier version of its poll. */
  reactions(said: Said) {
    const all = this.#reactions.get(said.id) ?? noReactions
    const isFor = (one: Reacted) => isVoteFor(said, one)
    return all.every(isFor) ? all : all.filter(isFor)
  }

  /** A person's vote in the poll of a message. */
  voteOf(said: Said, userId: string) {
    return this.#reactions.get(said.id)?.find(({ id }) => id === voteId(said.id, userId))
  }

  /** The newest loaded messages of the main list, oldest first. Replies in threads don't count. */
  latest(count = Number.POSITIVE_INFINITY): readonly Said[] {
    const found: Said[] = []
    for (let i = this.#said.length - 1; i >= 0 && found.length < count; i--) {
      const said = this.#said[i]
      if (said?.threadId === '') found.push(said)
    }
    return found.reverse()
  }

  thread(rootId: string) {
    return this.#said.filter(({ threadId }) => threadId === rootId)
  }

  /** Whether memory holds all messages after a birth. */
  holdsAllAfter(birth: number) {
    return this.#loaded <= Math.max(birth + 1, this.copiedRange.from)
  }

  /** The loaded messages after a birth, newest first. */
  *after(birth: number) {
    for (let i = this.#said.length - 1; i >= 0; i--) {
      const said = this.#said[i]
      if (!said || said.born <= birth) return
      yield said
    }
  }

  /** Loads messages of the main list until memory has `count` of them. False if the copy has fewer, and the node has more. */
  loadNewest(count: number) {
    this.#wanted = count
    return this.#inTurn(async () => {
      while (this.latest(count).length < count && this.#loaded > this.copiedRange.from) await this.#loadOlder()
      return this.copiedRange.from === 0 || this.latest(count).length >= count
    })
  }

  /** Loads everything back to a message. False if the copy doesn't go back that far, and the node has more. */
  loadBackToMessage(messageId: string) {
    return this.#inTurn(async () => {
      while (!this.#byId.has(messageId) && this.#loaded > this.copiedRange.from) await this.#loadOlder()
      return this.copiedRange.from === 0 || this.#byId.has(messageId)
    })
  }

  /** Loads everything that was written after a birth. */
  loadSince(birth: number) {
    return this.#inTurn(async () => {
      while (this.#loaded > Math.max(birth + 1, this.copiedRange.from)) await this.#loadOlder()
    })
  }

  /** Loads single messages that are older than those in memory. Returns the births that only the node has. */
  loadSingle(births: readonly number[]): Promise<readonly number[]> {
    const missing = births.filter((born) => born > 0 && born < this.#loaded && !this.#requestedSingles.has(born))
    if (missing.length === 0) return Promise.resolve(missing)
    return this.#inTurn(async () => {
      for (const born of missing) this.#requestedSingles.add(born)
      const stored = missing.filter((born) => born >= this.copiedRange.from)
      for (const said of await Promise.all(stored.map((born) => this.store.read(this.#saidKey(born), Said)))) {
        if (said) this.#single.set(said.id, said)
      }
      return missing.filter((born) => born < this.copiedRange.from)
    })
  }

  /** The connection has changed. The node sends changes of single messages only on the one on which they were requested. */
  forgetRequestedMessages() {
    this.#requestedSingles.clear()
  }

  /**
   * Applies rows from the node, after which the copied range begins at `from`. Returns the messages that are new, and what to
   * write to the store.
   */
  apply(rows: readonly NewRow[], from: number) {
    return this.#inTurn(async () => {
      const { community, channelId, sealing } = this
      // memory has the whole range, so it also gets the older messages
      if (this.#loaded <= this.copiedRange.from) this.#loaded = from
      const stored: StoredChange[] = []
      const arrived: Said[] = []
      const toInsert: Said[] = []
      for (let start = 0; start < rows.length; start += openedAtOnce) {
        const some = rows.slice(start, start + openedAtOnce)
        const [said, reacted] = await Promise.all([
          Promise.all(some.map((row) => openSaid(sealing, community, channelId, row))),
          Promise.all(some.map((row) => openReacted(sealing, community, channelId, row))),
        ])
        for (const opened of said) {
          if (!opened || (await this.#mustIgnore(opened))) continue
          const one = this.#deleted.has(opened.id) ? { ...opened, withdrawn: true, content: noContent } : opened
          if (one.born >= from) stored.push(put(this.#saidKey(one.born), Said, one))
          if (one.born > this.copiedRange.newest) arrived.push(one)
          if (one.born >= this.#loaded) toInsert.push(one)
          else if (this.#requestedSingles.has(one.born)) this.#single.set(one.id, one)
        }
        for (const one of reacted) {
          if (!one || (await this.#isForged(one))) continue
          if (one.born >= from) stored.push(put(this.#reactedKey(one.born, one.id), Reacted, one))
          if (one.born >= this.#loaded) this.#addReaction(one)
        }
      }
      this.#insert(toInsert)
      for (const { kind, id, born, value } of rows) {
        if (value || !isReactionOrVote(kind)) continue
        stored.push(remove(this.#reactedKey(born, id)))
        this.#removeReaction(born, id)
      }
      let { newest, newestAt } = this.copiedRange
      for (const { born, sentAt } of arrived) if (born > newest) [newest, newestAt] = [born, Math.max(newestAt, sentAt)]
      this.copiedRange = { ...this.copiedRange, from, newest, newestAt }
      return { stored, arrived }
    })
  }

  /**
   * Whether to ignore a message from the node. An altered or restored node could otherwise bring back a deleted message, undo
   * an edit, pass on edits by a removed device, send a message twice, or put another person's in its place.
   */
  async #mustIgnore(opened: Said & { readonly byRemovedDevice: boolean }) {
    const { id, born, authorId, edition, withdrawn, isCopied, byRemovedDevice } = opened
    // the copy has everything that a device wrote before its removal: anything new from it was written afterwards
    if (born > this.copiedRange.newest)
      return (this.copiedRange.newest > 0 && byRemovedDevice && !isCopied) || this.#isRepeated(opened)
    const former =
      this.get(id) ?? (born >= this.copiedRange.from ? await this.store.read(this.#saidKey(born), Said) : undefined)
    // the copy should have it but doesn't: a removed device may have backdated it
    if (former?.id !== id) return born >= this.copiedRange.from && byRemovedDevice
    if (former.born !== born || former.authorId !== authorId) return true
    return !withdrawn && (former.withdrawn || former.edition > edition || (former.edition < edition && byRemovedDevice))
  }

  /** Whether a device has reacted or voted after it was removed. The birth doesn't show that, because it is the message's. */
  async #isForged({ id, born, messageId, edition, byRemovedDevice }: Reacted & { readonly byRemovedDevice: boolean }) {
    if (!byRemovedDevice || born < this.copiedRange.from || this.copiedRange.newest === 0) return false
    const isKnown = (one: Reacted | undefined) => one?.id === id && one.edition === edition
    if (this.#reactions.get(messageId)?.some(isKnown)) return false
    return !isKnown(await this.store.read(this.#reactedKey(born, id), Reacted))
  }

  /**
   * Whether a message that arrives as new is in the copy already. The store is searched only if the message was written long
   * before the newest one, which is rare.
   */
  async #isRepeated({ id, sentAt }: Said) {
    if (this.#byId.has(id)) return true
    if (sentAt > this.copiedRange.newestAt - longestOnItsWayMs) return false
    for await (const some of this.stored()) {
      if (some.some((one) => one.id === id)) return true
      if (some.some((one) => one.sentAt < sentAt - longestOnItsWayMs)) return false
    }
    return false
  }

  /** Removes old messages from memory if they were read, so that it doesn't fill up while a page is open for weeks. */
  unloadRead(readUpTo: number) {
    if (this.#said.length < Math.max(mostInMemory, 4 * this.#wanted)) return
    const surplus = this.#said.length - mostInMemory / 2
    const first = this.#said[surplus]
    if (!first || first.born > readUpTo) return
    for (const { id, threadId } of this.#said.splice(0, surplus)) {
      this.#byId.delete(id)
      this.#reactions.delete(id)
      if (threadId !== '') this.#replyCounts.set(threadId, this.replyCount(threadId) - 1)
    }
    this.#loaded = first.born
  }

  /** Opens a message that a search at the node has found. Undefined if the copy knows that it was edited or deleted since. */
  async open(row: NewRow) {
    const said = await openSaid(this.sealing, this.community, this.channelId, row)
    return said && row.born <= this.copiedRange.newest && (await this.#mustIgnore(said)) ? undefined : said
  }

  /** Searches the whole copy, newest first, until `most` messages are found. */
  async search(wanted: (said: Said) => boolean, most: number) {
    const found: Said[] = []
    for await (const some of this.stored()) {
      found.push(...some.filter(wanted))
      if (found.length >= most) break
    }
    return found.slice(0, most)
  }

  /** All messages of the copy in batches, newest first. */
  async *stored(): AsyncGenerator<readonly Said[]> {
    const from = this.#saidKey(this.copiedRange.from)
    for (let to = this.#saidKey(Number.MAX_SAFE_INTEGER); ; ) {
      const some = await this.store.range({ from, to }, Said, { limit: searchedAtOnce, backwards: true })
      yield some.map(({ value }) => value)
      to = some.at(-1)?.key ?? from
      if (some.length < searchedAtOnce) return
    }
  }

  /** How many messages the copy has between two births, both included, and how many bytes they take. */
  size(from = this.copiedRange.from, upTo = this.copiedRange.newest) {
    return this.store.measure({ from: this.#saidKey(from), to: this.#saidKey(upTo + 1) })
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#work.then(work)
    this.#work = done.catch(() => {})
    return done
  }

  /** Inserts messages in the order of their births. Those that are older than all others go in front in one step. */
  #insert(all: readonly Said[]) {
    const oldest = this.#said[0]?.born ?? 0
    const older = all.filter(({ born }) => born < oldest)
    this.#prepend(older.sort((a, b) => a.born - b.born))
    for (const said of all) if (said.born >= oldest) this.#insertOne(said)
  }

  #prepend(older: readonly Said[]) {
    for (const one of older) this.#index(one)
    if (older.length > 0) this.#said = [...older, ...this.#said]
  }

  /** Inserts a message, or replaces its earlier version. */
  #insertOne(said: Said) {
    this.#index(said)
    const newest = this.#said.at(-1)
    if (!newest || newest.born < said.born) {
      this.#said.push(said)
      return
    }
    const at = this.#indexOf(said.born)
    this.#said.splice(at, this.#said[at]?.born === said.born ? 1 : 0, said)
  }

  /** The index of the message with this birth, or the one where it would be inserted. */
  #indexOf(birth: number) {
    let low = 0
    let high = this.#said.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((this.#said[middle]?.born ?? 0) < birth) low = middle + 1
      else high = middle
    }
    return low
  }

  #index(said: Said) {
    const { id, threadId } = said
    if (threadId !== '' && !this.#byId.has(id)) this.#replyCounts.set(threadId, this.replyCount(threadId) + 1)
    this.#byId.set(id, said)
  }

  #addReaction(reacted: Reacted) {
    const { id, messageId, edition } = reacted
    const present = this.#reactions.get(messageId) ?? noReactions
    // race: an older vote of the same person may arrive after the newer one, and doesn't replace it
    if (present.some((other) => other.id === id && other.edition > edition)) return
    const others = present.filter((other) => other.id !== id)
    this.#reactions.set(
      messageId,
      [...others, reacted].sort((a, b) => a.sentAt - b.sentAt),
    )
  }

  #removeReaction(born: number, id: string) {
    const said = this.#said[this.#indexOf(born)]
    const reactions = said?.born === born ? this.#reactions.get(said.id) : undefined
    if (!said || !reactions) return
    const others = reactions.filter((other) => other.id !== id)
    if (others.length > 0) this.#reactions.set(said.id, others)
    else this.#reactions.delete(said.id)
  }

  async #loadOlder() {
    const { from } = this.copiedRange
    const before = this.#loaded
    // as many as there are already: the number doubles, so that a long way back takes few steps
    const limit = Math.max(loadedAtOnce, this.#said.length)
    const range = { from: this.#saidKey(from), to: this.#saidKey(before) }
    const said = await this.store.range(range, Said, { limit, backwards: true })
    const start = said.length < limit ? from : (said.at(-1)?.value.born ?? from)
    const reacted = await this.store.range({ from: this.#reactedKey(start), to: this.#reactedKey(before) }, Reacted)
    this.#prepend(said.map(({ value }) => value).reverse())
    for (const { value } of reacted) this.#addReaction(value)
    this.#loaded = start
  }

  #saidKey(born: number) {
    return `${this.folder}said/${ordered(born)}`
  }

  #reactedKey(born: number, id = '') {
    return `${this.folder}reacted/${ordered(born)}/${id}`
  }
}

/** With leading zeros, so that keys in the store sort like the births. */
const ordered = (born: number) => String(born).padStart(16, '0')
