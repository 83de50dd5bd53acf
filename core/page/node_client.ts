/** One node as the page deals with it: the copy of what it keeps, and the changes that are made there. */

import { ConnectionLost, type RemoteOperation } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { type Community, isAmongFew, peopleReading } from '../model/community'
import { randomId } from '../model/ids'
import { channelScope, type Kind } from '../model/kind'
import { channel, readMark } from '../model/rows'
import { editionAt, isWrittenNow } from '../model/said'
import type { RowIdentity } from '../model/sealing'
import { flush, keepDecisions, offerKey, write } from '../protocol/node_operations'
import type { ChannelCopy } from './channel_copy'
import { type Asked, type Connections, questionOf, readAnswer } from './connections'
import type { NodeCopy } from './node_copy'
import { Sync } from './sync'

/** A change survives a connection that is back within this time. */
const retryForMs = 5000
const retryMs = 200
/** What was changed is in the copy sooner, but for lines on which hardly anything comes. */
const longestLateMs = 10_000
/** Time for an answer after the computer may have slept. */
const timeoutMs = 3000
const copiedAtOnce = 1000
const toldAtOnce = 500
/** Attempts at writing while people come and go. */
const mostSealings = 50
export const gaveUp = 'roster kept changing; gave up'

interface Written extends Omit<RowIdentity, 'edition'> {
  /** Made anew for each attempt where it tells who came meanwhile. */
  readonly content: Uint8Array | ((newcomers: readonly string[]) => Uint8Array)
  /** Whom it was written for, where that was before now. */
  readonly readers?: ReadonlySet<string>
  /** Changes the content of a message that is there. */
  readonly edits?: boolean
  readonly messageKey?: string
  /** How often it was changed before, as the copy knows it at each attempt. */
  readonly edition?: () => number
  /** What was stored on the node to go with it. */
  readonly files?: readonly string[]
}

export class NodeClient {
  readonly sync: Sync
  #fetchingSkipped: Promise<void> | undefined
  /** A channel is copied by one at a time. */
  readonly #copying = new WeakMap<ChannelCopy, Promise<void>>()
  readonly #roundTrips: { readonly at: number; readonly ms: number }[] = []
  /** Ids of changes whose answer never came: who asks the same again means the same change. */
  readonly #unanswered = new Map<string, string>()

  constructor(
    readonly copy: NodeCopy,
    private readonly connections: Connections,
    listener: ConstructorParameters<typeof Sync>[2],
  ) {
    this.sync = new Sync(copy, connections, listener)
  }

  /** Changes something; ends when the copy has what changed. Asked for the same again after a failure, it is done once. */
  async change<A, R>(operation: Asked<A, R>, args: A): Promise<R> {
    const bytes = questionOf(operation, args)
    const arrived = this.#expectAnswer()
    const { reply, answer } = await this.#once(`${operation.number}:${bytes}`, (id) =>
      this.#patiently(() => this.connections.passOn(this.copy.address, operation.number, bytes, id)),
    )
    // no node holds up its people by naming news that never come
    await Promise.race([arrived(answer), this.connections.wait(longestLateMs)])
    return readAnswer(operation, reply)
  }

  /** Asks for something that changes no row. */
  ask<A, R>(operation: Asked<A, R>, args: A): Promise<R> {
    return this.#patiently(() => this.connections.ask(this.copy.address, operation, args))
  }

  /** Asks for something that concerns the connection itself. */
  call<A, R>(operation: RemoteOperation<A, R>, args: A): Promise<R> {
    return this.#patiently(() => this.connections.call(this.copy.address, operation, args))
  }

  /** Writes something new and answers its id; asked for the same again after a failure, it is the same thing, and there once. */
  writeOnce(asked: string, written: Omit<Written, 'id'>) {
    return this.#once(asked, async (id) => {
      await this.write({ ...written, id })
      return id
    })
  }

  /** Writes something into a channel, sealed for exactly those who may read there when it arrives. */
  async write({
    content,
    edits = false,
    messageKey,
    files = [],
    edition: next = this.#firstEdition(),
    readers: written,
    ...identity
  }: Written) {
    const { community, channelId, kind, id, belongsTo } = identity
    await this.#knowReaders(identity)
    const readers = written ?? peopleReading(community, channelId)
    const refused = new Set<string>()
    for (let i = 0; i < mostSealings; i++) {
      const newcomers = [...peopleReading(community, channelId)].filter((userId) => !readers.has(userId))
      // somebody who was let in on the way doesn't read what wasn't for them
      if (newcomers.length > 0 && isAmongFew(community, channelId)) throw new CoreError(gaveUp)
      const edition = next()
      const made = typeof content === 'function' ? content(newcomers) : content
      const sealed = await this.copy.sealing.seal({ ...identity, edition }, made, messageKey, refused)
      const about = { communityId: community.id, channelId, kind, id, edits, belongsTo, files, edition }
      const arrived = this.#expectAnswer()
      const { taken, answer } = await this.#patiently(() =>
        this.connections.call(this.copy.address, write, { ...about, ...sealed }),
      )
      // either way the copy then has it: the message, or who else reads now
      await arrived(answer)
      if (taken) return
      await this.#knowReaders(identity)
      // another device may have changed it at the same moment: then nothing is wrong with the key
      if (next() === edition) refused.add(sealed.keys.at(-1) ?? '')
    }
    throw new CoreError(gaveUp)
  }

  /**
   * What is new begins with when it was written, which its author signs with it. The clock of a computer that slept may stand
   * hours behind until the node has refused it.
   */
  #firstEdition() {
    let edition = editionAt(this.copy.now)
    return () => {
      if (!isWrittenNow(edition, this.copy.now)) edition = editionAt(this.copy.now)
      return edition
    }
  }

  /** Seals something that isn't kept, under a key that the node keeps: everybody who may read there can open it at once. */
  async sealInPassing(identity: RowIdentity, content: Uint8Array) {
    const { community, channelId } = identity
    for (let i = 0; i < mostSealings; i++) {
      await this.#knowReaders(identity)
      const { newKey, ...sealed } = await this.copy.sealing.seal(identity, content, undefined)
      if (!newKey) return sealed
      // the copy then has this key, or the one that somebody else offered first
      await this.change(offerKey, { communityId: community.id, channelId, key: newKey })
    }
    throw new CoreError(gaveUp)
  }

  /** Whoever begins to write has the key when they send: for the thousands who may read a channel it takes a while to make. */
  async makeKeyReady(community: Community, channelId: string) {
    if (!community.get(channel, channelId)?.encrypted) return
    await this.sealInPassing({ community, channelId, kind: 0, id: '', belongsTo: '', edition: 0 }, new Uint8Array())
  }

  /** Nothing is sealed before it is known for whom; in open channels newcomers write at once. */
  async #knowReaders({ community, channelId }: Pick<RowIdentity, 'community' | 'channelId'>) {
    if (community.get(channel, channelId)?.encrypted) await this.sync.allMembers(community)
  }

  markRead(channel: ChannelCopy) {
    const { newest } = channel.copiedRange
    if (newest <= this.copy.readUpTo(channel)) return
    // without room on the disk it is unread again at the next start, at worst
    this.decide(readMark, channelScope(channel.community.id, channel.channelId), { upTo: newest }).catch(() => {})
  }

  /** What the person decides holds at once; the node hears of it now, or when it is back. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined) {
    const kept = this.copy.decide(kind, id, value)
    this.tellDecisions().catch(() => {})
    await kept
  }

  /** The account lives here by now: what its devices decided at its former home node holds here too. */
  async copyDecisions(former: NodeCopy) {
    await this.copy.copyDecisions(former)
    this.tellDecisions().catch(() => {})
  }

  async tellDecisions() {
    const { unsent } = this.copy
    for (let at = 0; at < unsent.length; at += toldAtOnce) {
      const decisions = unsent.slice(at, at + toldAtOnce)
      const asked = questionOf(keepDecisions, { decisions })
      const arrived = this.#expectAnswer()
      const { reply, answer } = await this.connections.passOn(this.copy.address, keepDecisions.number, asked)
      const refused = readAnswer(keepDecisions, reply)
      // not before the copy has them: what it was told earlier may still be on the way
      arrived(answer)
        .then(() => this.copy.confirmSent(decisions, refused))
        .catch(() => {})
    }
  }

  /** Whether the connection still answers; one that doesn't is given up, and the copy comes back on a new one. */
  async check() {
    await this.connections.call(this.copy.address, flush, { wanted: [] }, timeoutMs).catch(() => {})
  }

  /** How long the node took to answer, over the last minute, in milliseconds. */
  async roundTrips() {
    const start = performance.now()
    await this.connections.call(this.copy.address, flush, { wanted: [] })
    const now = performance.now()
    this.#roundTrips.push({ at: now, ms: now - start })
    while ((this.#roundTrips[0]?.at ?? now) < now - 60_000) this.#roundTrips.shift()
    return this.#roundTrips.map(({ ms }) => ms)
  }

  /** Copies so many messages of a channel. */
  copyBack(channel: ChannelCopy, count: number) {
    const missing = () => count - channel.latest(count).length
    return this.#copyOlder(channel, () => channel.loadNewest(count), missing)
  }

  /** Has the newest of a channel told before all the rest, where much was missed. */
  async bringFirst(channel: ChannelCopy) {
    if (!this.sync.isBehind) return
    await this.sync.fetch([{ scope: channelScope(channel.community.id, channel.channelId), older: 0, births: [] }])
  }

  /** Copies everything since a message. */
  copyBackTo(channel: ChannelCopy, messageId: string) {
    return this.#copyOlder(channel, () => channel.loadBackToMessage(messageId))
  }

  /** Copies some more on the way back to a birth; false when the copy begins there, or the channel does. */
  async copyTowards(channel: ChannelCopy, birth: number, older: number) {
    const { from } = channel.copiedRange
    if (from <= birth) return false
    await this.#inTurn(channel, () => this.#copySome(channel, older))
    return channel.copiedRange.from < from
  }

  /** What was told while this device lacked its keys was left out. */
  resync() {
    return this.sync.resync()
  }

  /** What the copy didn't take while a community was another node's. */
  async fetchSkipped(communityId: string) {
    // one that began before may not bring it
    await this.#fetchingSkipped?.catch(() => {})
    if (!this.copy.hasSkipped(communityId)) return
    this.#fetchingSkipped ??= this.sync.reconnect().finally(() => {
      this.#fetchingSkipped = undefined
    })
    await this.#fetchingSkipped
  }

  /** Some at a time; ends early where the channel does. */
  #copyOlder(channel: ChannelCopy, reach: () => Promise<boolean>, missing = () => copiedAtOnce) {
    return this.#inTurn(channel, async () => {
      for (let from = Number.POSITIVE_INFINITY; !(await reach()) && channel.copiedRange.from < from; ) {
        from = channel.copiedRange.from
        await this.#copySome(channel, Math.min(missing(), copiedAtOnce))
      }
    })
  }

  #copySome({ community, channelId }: ChannelCopy, older: number) {
    return this.sync.fetch([{ scope: channelScope(community.id, channelId), older, births: [] }])
  }

  #inTurn(channel: ChannelCopy, copy: () => Promise<void>) {
    const copying = (this.#copying.get(channel) ?? Promise.resolve()).then(copy)
    this.#copying.set(
      channel,
      copying.catch(() => {}),
    )
    return copying
  }

  /** Has single messages from before told, and their changes. */
  async copySingle(channel: ChannelCopy, births: readonly number[]) {
    const missing = await channel.loadSingle(births)
    const scope = channelScope(channel.community.id, channel.channelId)
    if (missing.length > 0) await this.sync.fetch([{ scope, older: 0, births: missing }])
  }

  async #once<T>(asked: string, ask: (id: string) => Promise<T>) {
    const id = this.#unanswered.get(asked) ?? randomId()
    this.#unanswered.delete(asked)
    try {
      return await ask(id)
    } catch (error) {
      if (error instanceof ConnectionLost) this.#unanswered.set(asked, id)
      throw error
    }
  }

  /** What was done is done, also when the connection is lost before the copy has it. */
  #expectAnswer() {
    const arrived = this.sync.expectAnswer()
    return (answer: number) => arrived(answer).catch(() => {})
  }

  async #patiently<T>(ask: () => Promise<T>): Promise<T> {
    const until = performance.now() + retryForMs
    for (;;) {
      try {
        return await ask()
      } catch (error) {
        const mayReturn = !this.connections.ended && performance.now() < until
        if (!(error instanceof ConnectionLost && mayReturn)) throw error
      }
      await new Promise((resolve) => setTimeout(resolve, retryMs))
    }
  }
}
