/**
 * Messages that still have to be sent. They are stored readable, and sealed only when they are sent. Those of one channel are
 * sent in order, each with the id that it got here, so that a repeated attempt doesn't create a second message.
 */

import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal, messageOf, type Refusal } from '../../src/core_bridge/native_core'
import { bool, encode, list, optional, text, u64, type Value } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import { filesIn } from '../model/attached'
import { awaitedReader, type Community, isConfidential, peopleReading } from '../model/community'
import { field, growing } from '../model/growing'
import { channelScope } from '../model/kind'
import { nameIn } from '../model/names'
import { Content, invited, message, mostNewcomers, reply, textContent } from '../model/rows'
import { updatedRefusal, waitMsIn } from '../model/waits'
import { communityMoved } from '../protocol/moving_operations'
import { nodeDiskFull } from '../protocol/node_operations'
import { readersKeptChanging } from './node_client'
import type { ChannelPlace, Session } from './session'
import { put, remove, under } from './store'

const Queued = growing({
  localId: field(1, text),
  communityId: field(2, text),
  channelId: field(3, text),
  queuedAt: field(4, u64),
  content: field(5, Content, textContent('')),
  /** Why the last attempt failed. */
  error: field(6, optional(text)),
  /** The node has refused the message: only the person can send it again. */
  failed: field(7, bool),
  /**
   * Who could read the channel when the message was written, or when its author was last asked. Empty if the page didn't know
   * most members yet.
   */
  readers: field(8, list(text)),
  /** More people can read the channel now: the author decides whether they may read the message too. */
  asksAuthor: field(9, bool),
  refusedAt: field(10, u64),
  /** The first message of the thread; empty in the main list. */
  threadId: field(11, text),
  /** The channel was private when the message was written, or a conversation. */
  wasPrivate: field(12, optional(bool)),
  /** It is written again because the community has moved, and was sealed with this key before. */
  formerKey: field(13, optional(text)),
})
type Queued = Value<typeof Queued>

const retryMs = 2000
/** How long to wait before another attempt if the node's disk is full. */
const diskFullRetryMs = 30_000
/** The same if the person has sent too many messages within a minute. */
const tooFastRetryMs = 5000
/** How long messages wait for the files of an earlier one. After that they go ahead of it. */
const filesFirstMs = 3000
/** If the node doesn't accept a message within this time, the connection is shown as the reason. */
const timeoutMs = 2000

const folder = 'outbox/'
const keyOf = ({ queuedAt, localId }: Queued) => `${folder}${String(queuedAt).padStart(16, '0')}/${localId}`

const scopeOf = ({ communityId, channelId }: Queued) => channelScope(communityId, channelId)

const isAutomatic = ({ failed, asksAuthor }: Queued) => !failed && !asksAuthor

/** Nobody can read the conversation yet. The message is sent automatically when somebody can. */
class NoReaderYet extends CoreError {}

export class Outbox {
  /** By channel and message: the attempt to send it that is under way. While a node is away, each takes a while. */
  readonly #attempts = new Map<string, Promise<void>>()
  /** In the order in which they were written. */
  readonly #queued = new Map<string, Queued>()
  readonly #sending = new Map<string, Promise<unknown>>()
  /** Running uploads of files, by message. `doneOrLate` also resolves if they take long. */
  readonly #uploads = new Map<string, { readonly done: Promise<void>; readonly doneOrLate: Promise<unknown> }>()
  /** Messages whose files are all at the node. */
  readonly #uploaded = new Set<string>()
  /** By channel: since when the node hasn't answered to a message. */
  readonly #askedAt = new Map<string, number>()
  #cancelRetry = () => {}
  /** Invites somebody again to a conversation of two that they have left. Set by the invitations feature. */
  inviteBack: (conversationId: string, userId: string) => Promise<void> = async () => {}
  /**
   * Conversations to which somebody was invited back since the person last sent something. A bot that refuses would otherwise
   * be invited again with every attempt.
   */
  readonly #invitedBack = new Set<string>()

  constructor(private readonly session: Session) {}

  get queued() {
    return [...this.#queued.values()]
  }

  /** Why a message hasn't been sent. Undefined while it is on its way, empty if the connection is the reason. */
  whyWaiting(entry: Queued) {
    if (!isAutomatic(entry)) return entry.error && updatedRefusal(entry.error, Date.now() - entry.refusedAt)
    const scope = scopeOf(entry)
    const askedAt = this.#askedAt.get(scope)
    const isSilent = askedAt !== undefined && performance.now() - askedAt > timeoutMs
    if (isSilent || !this.session.nodeOf(entry.communityId)?.sync.isCurrent) return ''
    // the first message that is held up holds up those behind it, so its reason is theirs
    return this.queued.find((one) => isAutomatic(one) && scopeOf(one) === scope && one.error !== undefined)?.error
  }

  async load() {
    for (const { value } of await this.session.store.range(under(folder), Queued))
      this.#queued.set(value.localId, value)
  }

  /** Queues a message. `readers` are the people for whom it was written. */
  async add(
    entry: Pick<Queued, 'localId' | 'communityId' | 'channelId' | 'content'> &
      Partial<Pick<Queued, 'threadId' | 'formerKey'>>,
    readers: readonly string[] = this.#readersOf(entry),
  ) {
    const newest = this.queued.at(-1)?.queuedAt ?? 0
    const queuedAt = Math.max(Date.now(), newest + 1)
    const fresh = { error: undefined, failed: false, asksAuthor: false, refusedAt: 0 }
    const { node, community } = this.session.community(entry.communityId)
    const wasPrivate = isConfidential(community, entry.channelId)
    const queued = { threadId: '', formerKey: undefined, ...entry, queuedAt, readers, wasPrivate, ...fresh }
    const goesNow = node.sync.isCurrent && !wasPrivate
    try {
      // don't store thousands of readers: the message is sent now, and newcomers to such a channel don't hold it up
      const stored = goesNow ? { ...queued, readers: [] } : queued
      await this.#store(queued, this.session.files.changesToStore(filesIn(entry.content)), stored)
    } catch (error) {
      this.#queued.delete(entry.localId)
      this.session.files.forget(filesIn(entry.content))
      throw error
    }
  }

  /**
   * Sends a message now. If it waited for its author's decision, this allows those to read it about whom the author was asked. If
   * more people have come since, it waits again.
   */
  async send(localId: string) {
    const entry = this.#queued.get(localId)
    if (entry?.failed || entry?.asksAuthor) {
      await this.#store({
        ...entry,
        formerKey: entry.asksAuthor ? undefined : entry.formerKey,
        failed: false,
        asksAuthor: false,
        error: undefined,
      })
    }
    if (entry) await this.#renewInvitation(entry.communityId)
    await this.#send(localId)
  }

  #readersOf({ communityId, channelId }: Pick<Queued, 'communityId' | 'channelId'>) {
    const { node, community } = this.session.community(communityId)
    // Conversations always have the full list. Otherwise their node could claim that members are still missing, and let
    // somebody in without the author being asked.
    const areMembersKnown = community.about?.kind !== 'community' || node.copy.hasAllMembers(community)
    return areMembersKnown ? [...peopleReading(community, channelId)] : []
  }

  /**
   * Invites the other person again with each message: invitations expire, and are lost if that person blocks the sender for a
   * while.
   */
  async #renewInvitation(communityId: string) {
    this.#invitedBack.delete(communityId)
    const community = this.session.nodeOf(communityId)?.copy.communities.get(communityId)
    const [invitedId] = community?.about?.kind === 'direct' ? community.all(invited).keys() : []
    // if this fails, the message waits all the same
    if (invitedId !== undefined) await this.inviteBack(communityId, invitedId).catch(() => {})
  }

  /** Resolves when the message is delivered. Earlier ones of the same channel are sent first. */
  async #send(localId: string) {
    const entry = this.#queued.get(localId)
    if (!entry) return
    // `changeChannel` begins another attempt
    const name = `${scopeOf(entry)} ${localId}`
    const attempt = this.#attempts.get(name) ?? this.#attempt(entry).finally(() => this.#attempts.delete(name))
    this.#attempts.set(name, attempt)
    await attempt
  }

  async #attempt(entry: Queued) {
    const { localId } = entry
    const scope = scopeOf(entry)
    const earlier = this.queued.filter(
      (one) => isAutomatic(one) && scopeOf(one) === scope && one.queuedAt < entry.queuedAt,
    )
    const filesBefore = earlier.map((one) => this.#uploadFiles(one)?.doneOrLate)
    await this.#uploadFiles(entry)?.done
    await Promise.all(filesBefore)
    const before = this.#sending.get(scope) ?? Promise.resolve()
    const sent = before.then(() => this.#sendUpTo(localId, scope))
    this.#sending.set(
      scope,
      sent.catch(() => {}),
    )
    await sent
  }

  /** Sends all queued messages whose nodes can be reached. Returns how many were delivered. */
  async flush() {
    const waiting = this.queued.filter(
      (entry) => isAutomatic(entry) && this.session.nodeOf(entry.communityId)?.sync.isCurrent,
    )
    const sent = await Promise.allSettled(waiting.map(({ localId }) => this.#send(localId)))
    return sent.filter(({ status }) => status === 'fulfilled').length
  }

  /** A conversation of two has moved to another node, where its channel has another id. Sends its queued messages there. */
  async changeChannel(communityId: string, channelId: string) {
    const toMove = this.queued.filter((entry) => entry.communityId === communityId)
    // an attempt during the move may have failed, because neither node had the conversation
    const fresh = { failed: false, error: undefined }
    await Promise.all(toMove.map((entry) => this.#store({ ...entry, ...(!entry.asksAuthor && fresh), channelId })))
    await this.flush()
  }

  async discard(localId: string) {
    const entry = this.#queued.get(localId)
    this.#queued.delete(localId)
    this.#uploaded.delete(localId)
    if (entry)
      await this.session.store.write([
        remove(keyOf(entry)),
        ...this.session.files.changesToDelete(filesIn(entry.content)),
      ])
  }

  /** The account is no longer in a community: discards its queued messages, so that they aren't sent if it joins again. */
  async discardAll(communityId: string) {
    for (const entry of this.queued) if (entry.communityId === communityId) await this.discard(entry.localId)
  }

  async #sendUpTo(localId: string, scope: string) {
    for (const entry of this.queued) {
      if (!isAutomatic(entry) || scopeOf(entry) !== scope || this.#lacksFiles(entry)) continue
      if (!this.#queued.has(localId)) return
      try {
        await this.session.keepers.retryWhileMoving(entry.communityId, entry.channelId, (place) =>
          this.#write(entry, place),
        )
      } catch (error) {
        const waits = await this.#storeReason(entry, error)
        // a refused message doesn't hold up those behind it
        if (waits || entry.localId === localId) throw error
        continue
      }
      await this.discard(entry.localId)
      if (entry.localId === localId) return
    }
    // an earlier call, for another message, has tried this one too, and the node refused it
    if (this.#queued.has(localId)) throw CoreError.withMessage(this.#queued.get(localId)?.error ?? 'no such message')
  }

  /** Stores why a message wasn't sent. True if it will be sent automatically later. */
  async #storeReason(entry: Queued, error: unknown) {
    // race: during the attempt the author may have discarded the message, or `changeChannel` may have moved it
    const present = this.#queued.get(entry.localId)
    const hasChangedChannel = present !== undefined && present.channelId !== entry.channelId
    const asksAuthor = isRefusal(error, readersKeptChanging)
    const isAway = error instanceof ConnectionLost || isRefusal(error, communityMoved) || hasChangedChannel
    const lacksRoom = isRefusal(error, nodeDiskFull)
    const isTooFast = isRefusal(error, "you're sending messages too fast")
    const waits = isAway || lacksRoom || isTooFast || error instanceof NoReaderYet
    // try again soon: the connection may be back, or the community may have arrived at its new node
    if (isAway) this.session.after(retryMs, () => this.flush())
    if (lacksRoom || isTooFast) {
      // one timer for all queued messages
      this.#cancelRetry()
      this.#cancelRetry = this.session.after(lacksRoom ? diskFullRetryMs : tooFastRetryMs, () => this.flush())
    }
    const reason = asksAuthor ? this.#newcomersText(entry) : isAway ? undefined : messageOf(error)
    const waitMs = reason === undefined ? 0 : waitMsIn(reason)
    // the reason that is shown changes when the time is over
    if (waitMs > 0) this.session.after(waitMs, () => this.session.events.emit(entry.communityId))
    const readers = asksAuthor ? [...this.#peopleReading(entry)] : entry.readers
    const refused = { failed: !waits && !asksAuthor, asksAuthor, error: reason, refusedAt: Date.now() }
    if (present && !hasChangedChannel) await this.#store({ ...entry, readers, ...refused })
    return waits
  }

  /** Uploads the files of a message before it is its turn, so that later messages don't wait for a large file. */
  #uploadFiles(entry: Queued) {
    const { localId, content } = entry
    const running = this.#uploads.get(localId)
    if (running || filesIn(content).length === 0) return running
    const upload = async () => {
      try {
        await this.session.keepers.retryWhileMoving(entry.communityId, entry.channelId, (place) =>
          this.#prepare(entry, place),
        )
        this.#uploaded.add(localId)
      } catch (error) {
        await this.#storeReason(entry, error)
        throw error
      } finally {
        this.#uploads.delete(localId)
      }
    }
    const done = upload()
    const uploading = { done, doneOrLate: Promise.race([done.catch(() => {}), this.session.wait(filesFirstMs)]) }
    this.#uploads.set(localId, uploading)
    return uploading
  }

  #lacksFiles({ localId, content }: Queued) {
    return filesIn(content).length > 0 && !this.#uploaded.has(localId)
  }

  async #prepare({ communityId, channelId, content }: Queued, { node, community }: ChannelPlace) {
    await this.#demandReader(community, channelId)
    await this.session.files.upload(node, communityId, channelId, filesIn(content))
  }

  async #write(entry: Queued, place: ChannelPlace) {
    const { communityId, channelId, localId, threadId, content, readers, wasPrivate, formerKey } = entry
    const { node, community } = place
    // again, since the community may have moved after `#uploadFiles`, and the new node lacks the files
    await this.#prepare(entry, place)
    const scope = scopeOf(entry)
    this.#askedAt.set(scope, performance.now())
    const written = node.write({
      community,
      channelId,
      id: localId,
      belongsTo: threadId,
      kind: (threadId === '' ? message : reply).number,
      content: (newcomers) => encode(Content, { ...content, newcomers: newcomers.slice(0, mostNewcomers) }),
      ...(readers.length > 0 && { readers: new Set(readers) }),
      wasPrivate,
      formerKey,
      files: filesIn(content).map(({ fileId }) => fileId),
    })
    await written.finally(() => this.#askedAt.delete(scope))
    // the message is delivered: if the disk is full, it mustn't be sent again
    await this.session.files.cacheSent({ communityId, channelId, messageId: localId }, content).catch(() => {})
  }

  /**
   * Fails if nobody else can read a conversation yet. A message is sealed for those who can read it when it is sent, so people
   * who accept the invitation later couldn't open it.
   */
  async #demandReader(community: Community, channelId: string) {
    const awaitedId = awaitedReader(community, channelId)
    if (awaitedId === undefined) return
    // the other person has left the conversation
    if (!community.get(invited, awaitedId) && !this.#invitedBack.has(community.id)) {
      await this.inviteBack(community.id, awaitedId)
      this.#invitedBack.add(community.id)
    }
    throw new NoReaderYet(
      community.about?.kind === 'direct'
        ? `Not sent yet: it goes by itself when ${nameIn(community, awaitedId)} accepts the conversation.`
        : 'Not sent yet: it goes by itself when somebody accepts the conversation.',
    )
  }

  #peopleReading({ communityId, channelId }: Queued) {
    return peopleReading(this.session.community(communityId).community, channelId)
  }

  #newcomersText(entry: Queued): Refusal {
    const { communityId, readers, formerKey } = entry
    if (formerKey)
      return "Not sent yet: the community has moved since you wrote this, and others may be able to read here now. Send it again if that's all right."
    const { community } = this.session.community(communityId)
    const newcomers = [...this.#peopleReading(entry)].filter((userId) => !readers.includes(userId))
    const names = newcomers.map((userId) => nameIn(community, userId)).join(', ')
    return `Not sent yet: since you wrote this, others can read here too (${names}). Send it again if they may read it.`
  }

  async #store(entry: Queued, files: readonly StoredChange[] = [], stored = entry) {
    this.#queued.set(entry.localId, entry)
    await this.session.store.write([put(keyOf(entry), Queued, stored), ...files])
  }
}
