/** One node, as the rest of the page uses it: its copy, and the calls that read and change things there. */

import { ConnectionLost, type RemoteOperation } from '../../src/core_bridge/link'
import { CoreError } from '../../src/core_bridge/native_core'
import { awaitedReader, type Community, isConfidential, peopleReading } from '../model/community'
import { randomId } from '../model/ids'
import { channelScope, type Kind, kindOf } from '../model/kind'
import { channel, message, readMark, reply } from '../model/rows'
import { editionAt, isWrittenNow } from '../model/said'
import type { RowIdentity } from '../model/sealing'
import { minuteMs } from '../model/times'
import { communityMoved } from '../protocol/moving_operations'
import { flush, keepDecisions, offerKey, write } from '../protocol/node_operations'
import type { ChannelCopy } from './channel_copy'
import { type Asked, type Connections, questionOf, readAnswer } from './connections'
import { inMessages } from './in_messages'
import type { NodeCopy } from './node_copy'
import { Sync } from './sync'

/** How long a call is retried after the connection was lost for the first time. */
const retryForMs = 5000
const retryMs = 200
/** How long `change` waits for the copy after the node has answered. Only very slow lines need so much. */
const appliedTimeoutMs = 10_000
/** How long `check` waits by default. The computer may have slept, which leaves connections dead. */
const answerMs = 3000
const copiedAtOnce = 1000
/**
 * If settings were sent so often within a minute, there is a pause before the next time. In a channel in which others write all
 * the time, the read mark changes with each message.
 */
const mostSentAtOnce = 100
const betweenSentMs = 1000
/** How often something is sealed again because the channel's readers have changed. */
const mostSealings = 50
export const readersKeptChanging = 'roster kept changing; gave up'

interface Written extends Omit<RowIdentity, 'edition'> {
  /**
   * A function makes the content for each attempt. It gets the ids of people who can read the channel now and aren't in
   * `readers`.
   */
  readonly content: Uint8Array | ((newcomers: readonly string[]) => Uint8Array)
  /** Who could read the channel when this was written; by default those who can read it now. */
  readonly readers?: ReadonlySet<string>
  /** The channel was private when this was written. A node can say at any time that it isn't. */
  readonly wasPrivate?: boolean | undefined
  /** The key with which it was sealed at the community's former node. Only those who have that key may read it. */
  readonly formerKey?: string | undefined
  /** It changes an existing message. */
  readonly edits?: boolean
  readonly messageKey?: string
  /** The version number for the content. Called for each attempt, since another device may have changed the message. */
  readonly nextEdition?: () => number
  /** The ids of uploaded files that belong to it. */
  readonly files?: readonly string[]
}

export class NodeClient {
  readonly sync: Sync
  #fetchingSkipped: Promise<void> | undefined
  /** The sending that is about to begin for all who have called `sendDecisions`. */
  #sendingDecisions: Promise<void> | undefined
  /** How often decisions were sent in the last minute. */
  #sentLately = 0
  /** Older messages are fetched by one request at a time for each channel. */
  readonly #copying = new WeakMap<ChannelCopy, Promise<void>>()
  readonly #roundTrips: { readonly at: number; readonly ms: number }[] = []
  /**
   * Ids of changes whose answer was lost, by operation and arguments. If the same change is asked for again, it gets the same
   * id, and the node makes it only once.
   */
  readonly #unanswered = new Map<string, string>()
  /** The time before calls are retried. New ones wait too: whoever mutes and unmutes themselves must end up unmuted. */
  #pause: Promise<void> | undefined

  constructor(
    readonly copy: NodeCopy,
    private readonly connections: Connections,
    listener: ConstructorParameters<typeof Sync>[2],
  ) {
    this.sync = new Sync(copy, connections, listener)
  }

  /**
   * Changes something at the node. Resolves when the copy has the change. If a failed call is repeated, the change is made only
   * once.
   */
  async change<A, R>(operation: Asked<A, R>, args: A): Promise<R> {
    const bytes = questionOf(operation, args)
    const untilApplied = this.#expectAnswer()
    const { reply, answer } = await this.#once(`${operation.number}:${bytes}`, (id) =>
      this.#retryWhileLost(() => this.connections.passOn(this.copy.address, operation.number, bytes, id)),
    )
    // with a timeout, because an altered node could name an answer that never comes
    await Promise.race([untilApplied(answer), this.connections.wait(appliedTimeoutMs)])
    return readAnswer(operation, reply)
  }

  /** Asks for something that changes no row. */
  ask<A, R>(operation: Asked<A, R>, args: A): Promise<R> {
    return this.#retryWhileLost(() => this.connections.ask(this.copy.address, operation, args))
  }

  /** Calls an operation that concerns the connection itself. */
  call<A, R>(operation: RemoteOperation<A, R>, args: A): Promise<R> {
    return this.#retryWhileLost(() => this.connections.call(this.copy.address, operation, args))
  }

  /** Writes something new and returns its id. If a failed call is repeated, it is written only once. */
  writeOnce(question: string, written: Omit<Written, 'id'>) {
    return this.#once(question, async (id) => {
      await this.write({ ...written, id })
      return id
    })
  }

  /** Writes something into a channel, sealed for exactly the people who may read there when it arrives. */
  async write({
    content,
    edits = false,
    messageKey,
    files = [],
    nextEdition = this.#firstEdition(),
    readers: readersThen,
    wasPrivate = false,
    formerKey,
    ...identity
  }: Written) {
    const { community, channelId, kind, id, belongsTo } = identity
    // see `Session.keeper`
    if (!this.copy.isKeeper(community.id)) throw new CoreError(communityMoved)
    await this.#waitForMembers(identity)
    const readers = readersThen ?? peopleReading(community, channelId)
    const refused = new Set<string>()
    let isForFew = wasPrivate
    for (let i = 0; i < mostSealings; i++) {
      const newcomers = [...peopleReading(community, channelId)].filter((userId) => !readers.has(userId))
      // in private channels and conversations, the outbox asks the author before newcomers can read the message
      isForFew ||= isConfidential(community, channelId)
      if (newcomers.length > 0 && isForFew) throw new CoreError(readersKeptChanging)
      // messages of the outbox wait for that person; polls and replies in threads don't go by it
      const isNewMessage = !edits && (kind === message.number || kind === reply.number)
      if (isNewMessage && awaitedReader(community, channelId) !== undefined) throw new CoreError('Nobody else is here')
      const edition = nextEdition()
      const plain = typeof content === 'function' ? content(newcomers) : content
      const sealed = await this.copy.sealing.seal({ ...identity, edition }, plain, messageKey, refused)
      if (formerKey && sealed.keys.join() !== formerKey) throw new CoreError(readersKeptChanging)
      const about = { communityId: community.id, channelId, kind, id, edits, belongsTo, files, edition }
      const untilApplied = this.#expectAnswer()
      const { taken: isAccepted, answer } = await this.#retryWhileLost(() =>
        this.connections.call(this.copy.address, write, { ...about, ...sealed }),
      )
      // the answer has brought the message, or the change of readers because of which the node refused it
      await untilApplied(answer)
      if (isAccepted) return
      await this.#waitForMembers(identity)
      // race: another device may have changed the message at the same moment. If not, the channel's key was refused.
      const channelKey = sealed.keys.at(-1)
      if (nextEdition() === edition && channelKey !== undefined) refused.add(channelKey)
    }
    throw new CoreError(readersKeptChanging)
  }

  /**
   * The version number of something new is the time at which it was written, and its author signs it. Read again for each
   * attempt: after a computer has slept, its clock may be hours behind until the node has refused the first one.
   */
  #firstEdition() {
    let edition = editionAt(this.copy.now)
    return () => {
      if (!isWrittenNow(edition, this.copy.now)) edition = editionAt(this.copy.now)
      return edition
    }
  }

  /**
   * Seals content with a channel key that the node has already, so that everybody who may read the channel can open it at once.
   * If the key is new, the node gets it first.
   */
  async sealWithSharedKey(identity: RowIdentity, content: Uint8Array) {
    const { community, channelId } = identity
    for (let i = 0; i < mostSealings; i++) {
      await this.#waitForMembers(identity)
      const { newKey, ...sealed } = await this.copy.sealing.seal(identity, content, undefined)
      if (!newKey) return sealed
      // then the copy has this key, or another one that somebody else offered first
      await this.change(offerKey, { communityId: community.id, channelId, key: newKey })
    }
    throw new CoreError(readersKeptChanging)
  }

  /** Seals something new that may have to be written while the page is being closed. The returned function sends it. */
  async prepare(written: Omit<RowIdentity, 'id' | 'edition'>, content: Uint8Array) {
    const { community, channelId, kind, belongsTo } = written
    const identity = { id: randomId(), edition: editionAt(this.copy.now) }
    const sealed = await this.sealWithSharedKey({ ...written, ...identity }, content)
    const about = { communityId: community.id, channelId, kind, belongsTo, ...identity, edits: false, files: [] }
    return () => {
      // a page that is closed can't wait for the answer
      this.connections.call(this.copy.address, write, { ...about, ...sealed, newKey: undefined }).catch(() => {})
    }
  }

  /**
   * Makes the channel's key when the person begins to type, by sealing an empty content that nobody gets. For thousands of
   * readers that takes a while.
   */
  async makeKeyReady(community: Community, channelId: string) {
    if (!community.get(channel, channelId)?.encrypted) return
    await this.sealWithSharedKey({ community, channelId, kind: 0, id: '', belongsTo: '', edition: 0 }, new Uint8Array())
  }

  /** Waits until all members are known, because things are sealed for exactly the readers. Open channels needn't wait. */
  async #waitForMembers({ community, channelId }: Pick<RowIdentity, 'community' | 'channelId'>) {
    if (community.get(channel, channelId)?.encrypted) await this.sync.allMembers(community)
  }

  markRead(channel: ChannelCopy) {
    const { newest } = channel.copiedRange
    if (newest <= this.copy.readUpTo(channel)) return
    // if the disk is full, the channel is unread again after the next start, at worst
    this.decide(readMark, channelScope(channel.community.id, channel.channelId), { upTo: newest }).catch(() => {})
  }

  /** Changes a setting on this device at once, and at the node when it can be reached. */
  async decide<T>(kind: Kind<T>, id: string, value: T | undefined) {
    const stored = this.copy.decide(kind, id, value)
    this.sendDecisions().catch(() => {})
    await stored
  }

  /** The account has moved to this node: copies the settings from its former home node. */
  async copyDecisions(former: NodeCopy) {
    await this.copy.copyDecisions(former)
    this.sendDecisions().catch(() => {})
  }

  /** The account is about to move to this node, perhaps back to it: the present settings replace those from an earlier stay. */
  async replaceDecisions(present: NodeCopy) {
    await this.copy.replaceDecisions(present)
    await this.sendDecisions()
  }

  /**
   * Sends the settings that the node doesn't have yet. Those that change at the same moment go together: reading a channel may
   * change a thousand marks, and nodes limit the number of changes.
   */
  sendDecisions() {
    this.#sendingDecisions ??= this.#sendSoon()
    return this.#sendingDecisions
  }

  async #sendSoon() {
    await (this.#sentLately < mostSentAtOnce ? undefined : this.connections.wait(betweenSentMs))
    this.#sendingDecisions = undefined
    this.#sentLately++
    this.connections.after(minuteMs, () => this.#sentLately--)
    await this.#sendUnsent()
  }

  /**
   * A hidden window doesn't connect for settings: its next connection sends them. Those that another device may have changed
   * since wait until the copy has its changes.
   */
  async #sendUnsent() {
    const ready = this.copy.unsent.filter(({ kind }) => this.sync.hasReturned || !kindOf(kind)?.decidedAt)
    for (const decisions of inMessages(ready, ({ value }) => value?.length ?? 0)) {
      if (this.sync.isResting) return
      const question = questionOf(keepDecisions, { decisions })
      const untilApplied = this.#expectAnswer()
      const { reply, answer } = await this.connections.passOn(this.copy.address, keepDecisions.number, question)
      const refused = readAnswer(keepDecisions, reply)
      // not before the copy has the answer: older news on its way would undo the settings
      untilApplied(answer)
        .then(() => this.copy.confirmSent(decisions, refused))
        .catch(() => {})
    }
  }

  /** Tests whether the connection answers in time. If it doesn't, it is closed, and `sync` opens a new one. */
  async check(timeoutMs = answerMs) {
    await this.#ping(timeoutMs).catch(() => {})
  }

  #ping(timeoutMs?: number) {
    return this.connections.call(this.copy.address, flush, { wanted: [] }, timeoutMs)
  }

  /** Measures one round trip to the node. Returns all of the last minute, in milliseconds. */
  async roundTrips() {
    const start = performance.now()
    await this.#ping()
    const now = performance.now()
    this.#roundTrips.push({ at: now, ms: now - start })
    while ((this.#roundTrips[0]?.at ?? now) < now - 60_000) this.#roundTrips.shift()
    return this.#roundTrips.map(({ ms }) => ms)
  }

  /** Fetches older messages until the copy has `count` of them. */
  copyBack(channel: ChannelCopy, count: number) {
    const missing = () => count - channel.latest(count).length
    return this.#copyOlder(channel, () => channel.loadNewest(count), missing)
  }

  /** While the copy is catching up after an absence, fetches the newest of this channel before everything else. */
  async fetchNewestFirst(channel: ChannelCopy) {
    if (!this.sync.isBehind) return
    await this.sync.fetch([{ scope: channelScope(channel.community.id, channel.channelId), older: 0, births: [] }])
  }

  /** Fetches all messages back to the given one. */
  copyBackTo(channel: ChannelCopy, messageId: string) {
    return this.#copyOlder(channel, () => channel.loadBackToMessage(messageId))
  }

  /** Fetches `older` more messages, unless the copy already goes back to `birth`. False if there was nothing to fetch. */
  async copyTowards(channel: ChannelCopy, birth: number, older: number) {
    const { from } = channel.copiedRange
    if (from <= birth) return false
    await this.#inTurn(channel, () => this.#copySome(channel, older))
    return channel.copiedRange.from < from
  }

  /** Fetches everything again, for example after this device got keys: the node leaves out what a device can't open. */
  resync() {
    return this.sync.resync()
  }

  /** Fetches the news of a community that the copy has skipped while another node was the keeper. */
  async fetchSkipped(communityId: string) {
    // a fetch that began earlier may not include this community
    await this.#fetchingSkipped?.catch(() => {})
    if (!this.copy.hasSkipped(communityId)) return
    this.#fetchingSkipped ??= this.sync.reconnect().finally(() => {
      this.#fetchingSkipped = undefined
    })
    await this.#fetchingSkipped
  }

  /** Fetches older messages in parts until `loadEnough` resolves with true, or the channel has no more. */
  #copyOlder(channel: ChannelCopy, loadEnough: () => Promise<boolean>, missing = () => copiedAtOnce) {
    return this.#inTurn(channel, async () => {
      let before = Number.POSITIVE_INFINITY
      while (!(await loadEnough()) && channel.copiedRange.from < before) {
        before = channel.copiedRange.from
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

  /** Fetches single older messages. The node then sends their changes too. */
  async copySingle(channel: ChannelCopy, births: readonly number[]) {
    const missing = await channel.loadSingle(births)
    const scope = channelScope(channel.community.id, channel.channelId)
    if (missing.length > 0) await this.sync.fetch([{ scope, older: 0, births: missing }])
  }

  async #once<T>(question: string, ask: (id: string) => Promise<T>) {
    const id = this.#unanswered.get(question) ?? randomId()
    this.#unanswered.delete(question)
    try {
      return await ask(id)
    } catch (error) {
      if (error instanceof ConnectionLost) this.#unanswered.set(question, id)
      throw error
    }
  }

  /**
   * Call this before a change. The node's reply has a number: pass it to the result, which resolves when the copy has the change.
   * A lost connection is no error then, because the node has made the change already.
   */
  #expectAnswer() {
    const untilApplied = this.sync.expectAnswer()
    return (answer: number) => untilApplied(answer).catch(() => {})
  }

  async #retryWhileLost<T>(ask: () => Promise<T>): Promise<T> {
    let until: number | undefined
    for (;;) {
      if (this.#pause) await this.#pause
      try {
        return await ask()
      } catch (error) {
        until ??= performance.now() + retryForMs
        const mayRetry = !this.connections.ended && performance.now() < until
        if (!(error instanceof ConnectionLost && mayRetry)) throw error
        this.#pause ??= new Promise<void>((resolve) => setTimeout(resolve, retryMs)).then(() => {
          this.#pause = undefined
        })
      }
    }
  }
}
