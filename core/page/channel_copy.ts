/**
 * What was written in one channel, as far as it was copied: one unbroken run up to the newest message. The device's store
 * holds all of it, memory its newest part, which grows when more is asked for.
 */

import { bool, u64, type Value } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import type { Community } from '../model/community'
import { field, growing } from '../model/growing'
import { RowSet } from '../model/kind'
import { noContent, voteId } from '../model/rows'
import { isAnswer, isVoteFor, longestOnItsWayMs, openReacted, openSaid, Reacted, Said } from '../model/said'
import type { Sealing } from '../model/sealing'
import type { NewRow } from '../protocol/node_operations'
import { put, remove, type Store } from './store'

const loadedAtOnce = 200
const searchedAtOnce = 1000
/** In between the window draws and hears its user. */
const openedAtOnce = 250
/** Somebody who looks further back has more. */
const mostHeld = 2000

export const CopiedRange = growing({
  /** The birth with which it begins; 0 when nothing is older. */
  from: field(1, u64),
  /** The birth of its newest message. */
  newest: field(2, u64),
  /** Some history was copied ahead of scrolling. */
  ahead: field(3, bool),
  /** When its newest message was sent. */
  newestAt: field(4, u64),
})
export type CopiedRange = Value<typeof CopiedRange>

const noReactions: readonly Reacted[] = []

export class ChannelCopy {
  copiedRange: CopiedRange
  /** Everything of the channel but what it is and what was written there: pins, tags, events. */
  readonly rows = new RowSet()
  /** Oldest first. */
  #said: Said[] = []
  readonly #byId = new Map<string, Said>()
  /** Single messages from before: answered by newer ones, or pinned. */
  readonly #single = new Map<string, Said>()
  /** The births of those that were asked for, found or not. */
  readonly #requestedSingles = new Set<number>()
  readonly #replyCounts = new Map<string, number>()
  /** By the ids of their messages, which their authors signed; what birth a node gives them decides nothing. */
  readonly #reactions = new Map<string, readonly Reacted[]>()
  /** Memory holds everything born from here on. */
  #loaded: number
  /** How many messages were asked for last. */
  #wanted = 0
  /** What was deleted of the latest before the copy began anew. */
  #deleted: ReadonlySet<string> = new Set()
  /** One thing after the other, so that nothing old from the store covers what has just come. */
  #work: Promise<unknown> = Promise.resolve()

  constructor(
    readonly community: Community,
    readonly channelId: string,
    private readonly sealing: Sealing,
    private readonly store: Store,
    /** What all keys of the channel's history in the store begin with. */
    private readonly folder: string,
    run: CopiedRange,
  ) {
    this.copiedRange = run
    this.#loaded = Math.max(run.from, run.newest + 1)
  }

  /** What somebody deleted stays so on this device, though a node that came back from a backup has forgotten it. */
  async goOnFrom(former: ChannelCopy) {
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

  /** With the votes, if they are for the poll that it has now. */
  reactions(said: Said) {
    const all = this.#reactions.get(said.id) ?? noReactions
    const isFor = (one: Reacted) => isVoteFor(said, one)
    return all.every(isFor) ? all : all.filter(isFor)
  }

  /** What somebody voted for in a message. */
  voteOf(said: Said, userId: string) {
    return this.#reactions.get(said.id)?.find(({ id }) => id === voteId(said.id, userId))
  }

  /** The newest messages of the main list that memory holds, oldest first. */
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

  /** Memory holds everything that was written after a birth. */
  holdsAllAfter(birth: number) {
    return this.#loaded <= Math.max(birth + 1, this.copiedRange.from)
  }

  /** What was written after a birth, newest first. */
  *after(birth: number) {
    for (let i = this.#said.length - 1; i >= 0; i--) {
      const said = this.#said[i]
      if (!said || said.born <= birth) return
      yield said
    }
  }

  /** Loads so many messages of the main list; false when the copy has fewer and the node more. */
  loadNewest(count: number) {
    this.#wanted = count
    return this.#next(async () => {
      while (this.latest(count).length < count && this.#loaded > this.copiedRange.from) await this.#loadOlder()
      return this.copiedRange.from === 0 || this.latest(count).length >= count
    })
  }

  /** Loads back to a message; false when the copy begins later and the node has more. */
  loadBackToMessage(messageId: string) {
    return this.#next(async () => {
      while (!this.#byId.has(messageId) && this.#loaded > this.copiedRange.from) await this.#loadOlder()
      return this.copiedRange.from === 0 || this.#byId.has(messageId)
    })
  }

  /** Loads everything written after a birth. */
  loadSince(birth: number) {
    return this.#next(async () => {
      while (this.#loaded > Math.max(birth + 1, this.copiedRange.from)) await this.#loadOlder()
    })
  }

  /** Loads single messages that are older than what memory holds; answers the births that only the node has. */
  loadSingle(births: readonly number[]): Promise<readonly number[]> {
    const missing = births.filter((born) => born > 0 && born < this.#loaded && !this.#requestedSingles.has(born))
    if (missing.length === 0) return Promise.resolve(missing)
    return this.#next(async () => {
      for (const born of missing) this.#requestedSingles.add(born)
      const stored = missing.filter((born) => born >= this.copiedRange.from)
      for (const said of await Promise.all(stored.map((born) => this.store.read(this.#saidKey(born), Said)))) {
        if (said) this.#single.set(said.id, said)
      }
      return missing.filter((born) => born < this.copiedRange.from)
    })
  }

  /** The node tells changes of single messages on the connection on which they were asked for, no longer. */
  forgetRequestedSingles() {
    this.#requestedSingles.clear()
  }

  /** Takes what the node told, and answers what arrived and what is to be stored. */
  apply(rows: readonly NewRow[], from: number) {
    return this.#next(async () => {
      const { community, channelId, sealing } = this
      if (this.#loaded <= this.copiedRange.from) this.#loaded = from
      const stored: StoredChange[] = []
      const arrived: Said[] = []
      const held: Said[] = []
      for (let start = 0; start < rows.length; start += openedAtOnce) {
        const some = rows.slice(start, start + openedAtOnce)
        const [said, reacted] = await Promise.all([
          Promise.all(some.map((row) => openSaid(sealing, community, channelId, row))),
          Promise.all(some.map((row) => openReacted(sealing, community, channelId, row))),
        ])
        for (const told of said) {
          if (!told || (await this.#hasNewer(told))) continue
          const one = this.#deleted.has(told.id) ? { ...told, withdrawn: true, content: noContent } : told
          if (one.born >= from) stored.push(put(this.#saidKey(one.born), Said, one))
          if (one.born > this.copiedRange.newest) arrived.push(one)
          if (one.born >= this.#loaded) held.push(one)
          else if (this.#requestedSingles.has(one.born)) this.#single.set(one.id, one)
        }
        for (const one of reacted) {
          if (!one || (await this.#isForged(one))) continue
          if (one.born >= from) stored.push(put(this.#reactedKey(one.born, one.id), Reacted, one))
          if (one.born >= this.#loaded) this.#react(one)
        }
      }
      this.#insert(held)
      for (const { kind, id, born, value } of rows) {
        if (value || !isAnswer(kind)) continue
        stored.push(remove(this.#reactedKey(born, id)))
        this.#takeBack(born, id)
      }
      let { newest, newestAt } = this.copiedRange
      for (const { born, sentAt } of arrived) if (born > newest) [newest, newestAt] = [born, Math.max(newestAt, sentAt)]
      this.copiedRange = { ...this.copiedRange, from, newest, newestAt }
      return { stored, arrived }
    })
  }

  /**
   * No node brings back a message that was deleted, undoes an edit, makes one with a removed device, tells a message twice, or
   * puts somebody else's in its place.
   */
  async #hasNewer(told: Said & { readonly mayBeEdited: boolean }) {
    const { id, born, authorId, edition, withdrawn, isCopied, mayBeEdited } = told
    // the copy had everything when it heard of a removed device: what that says later may pretend to be older
    if (born > this.copiedRange.newest)
      return (this.copiedRange.newest > 0 && !mayBeEdited && !isCopied) || this.#wasSaid(told)
    const known =
      this.get(id) ?? (born >= this.copiedRange.from ? await this.store.read(this.#saidKey(born), Said) : undefined)
    if (known?.id !== id) return born >= this.copiedRange.from && !mayBeEdited
    if (known.born !== born || known.authorId !== authorId) return true
    return !withdrawn && (known.withdrawn || known.edition > edition || (known.edition < edition && !mayBeEdited))
  }

  /** A removed device reacts and votes no more, though that is born with the message which it is for. */
  async #isForged({ id, born, messageId, edition, mayBeChanged }: Reacted & { readonly mayBeChanged: boolean }) {
    if (mayBeChanged || born < this.copiedRange.from || this.copiedRange.newest === 0) return false
    const isKnown = (one: Reacted | undefined) => one?.id === id && one.edition === edition
    if (this.#reactions.get(messageId)?.some(isKnown)) return false
    return !isKnown(await this.store.read(this.#reactedKey(born, id), Reacted))
  }

  /** Whether what comes as new was there before. What memory has no more was written long ago, as its author signed. */
  async #wasSaid({ id, sentAt }: Said) {
    if (this.#byId.has(id)) return true
    const since = sentAt - longestOnItsWayMs
    if (since > this.copiedRange.newestAt - 2 * longestOnItsWayMs) return false
    for await (const some of this.stored()) {
      if (some.some((one) => one.id === id)) return true
      if (some.some((one) => one.sentAt < since)) return false
    }
    return false
  }

  /** Lets go of old messages that were read: a page that is open for weeks doesn't fill up with them. */
  unloadRead(readUpTo: number) {
    if (this.#said.length < Math.max(mostHeld, 4 * this.#wanted)) return
    const surplus = this.#said.length - mostHeld / 2
    const first = this.#said[surplus]
    if (!first || first.born > readUpTo) return
    for (const { id, threadId } of this.#said.splice(0, surplus)) {
      this.#byId.delete(id)
      this.#reactions.delete(id)
      if (threadId !== '') this.#replyCounts.set(threadId, this.replyCount(threadId) - 1)
    }
    this.#loaded = first.born
  }

  /** What the node found, to be shown once: nothing that was changed or deleted since. */
  async open(row: NewRow) {
    const said = await openSaid(this.sealing, this.community, this.channelId, row)
    return said && row.born <= this.copiedRange.newest && (await this.#hasNewer(said)) ? undefined : said
  }

  /** Looks through all that was copied, newest first, until so many messages are found. */
  async search(wanted: (said: Said) => boolean, most: number) {
    const found: Said[] = []
    for await (const some of this.stored()) {
      found.push(...some.filter(wanted))
      if (found.length >= most) break
    }
    return found.slice(0, most)
  }

  /** All that was copied, newest first, some at a time. */
  async *stored(): AsyncGenerator<readonly Said[]> {
    const from = this.#saidKey(this.copiedRange.from)
    for (let to = this.#saidKey(Number.MAX_SAFE_INTEGER); ; ) {
      const some = await this.store.range({ from, to }, Said, { limit: searchedAtOnce, backwards: true })
      yield some.map(({ value }) => value)
      to = some.at(-1)?.key ?? from
      if (some.length < searchedAtOnce) return
    }
  }

  /** How many messages were copied between two births, both included, and what they take. */
  size(from = this.copiedRange.from, upTo = this.copiedRange.newest) {
    return this.store.measure({ from: this.#saidKey(from), to: this.#saidKey(upTo + 1) })
  }

  #next<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#work.then(work)
    this.#work = done.catch(() => {})
    return done
  }

  /** Puts messages into their places; older ones than all before in one go. */
  #insert(all: readonly Said[]) {
    const oldest = this.#said[0]?.born ?? 0
    const older = all.filter(({ born }) => born < oldest)
    this.#prepend(older.sort((a, b) => a.born - b.born))
    for (const said of all) if (said.born >= oldest) this.#insertOne(said)
  }

  #prepend(older: readonly Said[]) {
    for (const one of older) this.#know(one)
    if (older.length > 0) this.#said = [...older, ...this.#said]
  }

  /** An earlier form of the message may stand in its place. */
  #insertOne(said: Said) {
    this.#know(said)
    const newest = this.#said.at(-1)
    if (!newest || newest.born < said.born) {
      this.#said.push(said)
      return
    }
    const at = this.#indexOf(said.born)
    this.#said.splice(at, this.#said[at]?.born === said.born ? 1 : 0, said)
  }

  /** Where the message of a birth stands, or would. */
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

  #know(said: Said) {
    const { id, threadId } = said
    if (threadId !== '' && !this.#byId.has(id)) this.#replyCounts.set(threadId, this.replyCount(threadId) + 1)
    this.#byId.set(id, said)
  }

  #react(reacted: Reacted) {
    const { id, messageId, edition } = reacted
    const known = this.#reactions.get(messageId) ?? noReactions
    // another vote of the same person takes the place of an earlier one, never the other way round
    if (known.some((other) => other.id === id && other.edition > edition)) return
    const others = known.filter((other) => other.id !== id)
    this.#reactions.set(
      messageId,
      [...others, reacted].sort((a, b) => a.sentAt - b.sentAt),
    )
  }

  #takeBack(born: number, id: string) {
    const said = this.#said[this.#indexOf(born)]
    const known = said?.born === born ? this.#reactions.get(said.id) : undefined
    if (!said || !known) return
    const others = known.filter((other) => other.id !== id)
    if (others.length > 0) this.#reactions.set(said.id, others)
    else this.#reactions.delete(said.id)
  }

  async #loadOlder() {
    const { from } = this.copiedRange
    const before = this.#loaded
    // as many again as there are: a long way back is few steps
    const limit = Math.max(loadedAtOnce, this.#said.length)
    const range = { from: this.#saidKey(from), to: this.#saidKey(before) }
    const said = await this.store.range(range, Said, { limit, backwards: true })
    const start = said.length < limit ? from : (said.at(-1)?.value.born ?? from)
    const reacted = await this.store.range({ from: this.#reactedKey(start), to: this.#reactedKey(before) }, Reacted)
    this.#prepend(said.map(({ value }) => value).reverse())
    for (const { value } of reacted) this.#react(value)
    this.#loaded = start
  }

  #saidKey(born: number) {
    return `${this.folder}said/${ordered(born)}`
  }

  #reactedKey(born: number, id = '') {
    return `${this.folder}reacted/${ordered(born)}/${id}`
  }
}

/** Births in keys keep their order. */
const ordered = (born: number) => String(born).padStart(16, '0')
