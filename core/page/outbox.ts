/**
 * Messages on their way. They are kept as written until the node has them, and sealed when they go: a channel's one by one,
 * under the id that they were queued with, so that none is there twice.
 */

import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal, messageOf, type Refusal } from '../../src/core_bridge/native_core'
import { bool, encode, list, optional, text, u64, type Value } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import { filesIn } from '../model/attached'
import { type Community, isAmongFew, peopleReading, theTwo } from '../model/community'
import { field, growing } from '../model/growing'
import { channelScope } from '../model/kind'
import { nameIn } from '../model/names'
import { Content, invited, message, mostNewcomers, reply, textContent } from '../model/rows'
import { afterWaiting, waitIn } from '../model/waits'
import { hasMoved } from '../protocol/moving_operations'
import { nodeDiskFull } from '../protocol/node_operations'
import { gaveUp } from './node_client'
import type { ChannelPlace, Session } from './session'
import { put, remove, under } from './store'

const Queued = growing({
  localId: field(1, text),
  communityId: field(2, text),
  channelId: field(3, text),
  queuedAt: field(4, u64),
  content: field(5, Content, textContent('')),
  /** What the last attempt failed with. */
  error: field(6, optional(text)),
  /** It was refused: nobody tries again but the person. */
  failed: field(7, bool),
  /** Who could read the channel when it was written; nobody where most were still unknown to the page. */
  readers: field(8, list(text)),
  /** Others have come since: its author decides whether it is for them too. */
  asksAuthor: field(9, bool),
  refusedAt: field(10, u64),
  /** The message whose thread it is for; empty in the main list. */
  threadId: field(11, text),
})
type Queued = Value<typeof Queued>

const retryMs = 2000
/** Somebody has to make room at the node first. */
const diskFullRetryMs = 30_000
/** What was written after a file waits for it so long, and then goes ahead. */
const filesFirstMs = 3000
/** A node that is there answers sooner. */
const timeoutMs = 2000

const folder = 'outbox/'
const keyOf = ({ queuedAt, localId }: Queued) => `${folder}${String(queuedAt).padStart(16, '0')}/${localId}`

const scopeOf = ({ communityId, channelId }: Queued) => channelScope(communityId, channelId)

const goesByItself = ({ failed, asksAuthor }: Queued) => !failed && !asksAuthor

/** Nothing is wrong with the message: it goes when somebody can read it. */
class Waits extends CoreError {}

export class Outbox {
  /** In the order in which they were written. */
  readonly #queued = new Map<string, Queued>()
  readonly #sending = new Map<string, Promise<unknown>>()
  /** Messages whose files are on their way; what was written after them waits for `first`. */
  readonly #bringing = new Map<string, { readonly done: Promise<void>; readonly first: Promise<unknown> }>()
  /** Those whose files are at the node. */
  readonly #brought = new Set<string>()
  /** Since when a channel's node has been asked to take something. */
  readonly #askedAt = new Map<string, number>()
  #stopWaitingForRoom = () => {}
  /** Asks somebody back into the conversation of two that they left. */
  askBack: (conversationId: string, userId: string) => Promise<void> = async () => {}
  /** Where that was done since the person last sent something: a bot that refuses would be asked with all news. */
  readonly #askedBack = new Set<string>()

  constructor(private readonly session: Session) {}

  get queued() {
    return [...this.#queued.values()]
  }

  /** Why a message hasn't gone; nothing while it is on its way. An empty text stands for the connection. */
  whyWaiting(entry: Queued) {
    if (!goesByItself(entry)) return entry.error && afterWaiting(entry.error, Date.now() - entry.refusedAt)
    const scope = scopeOf(entry)
    const isSilent = performance.now() - (this.#askedAt.get(scope) ?? Number.POSITIVE_INFINITY) > timeoutMs
    if (isSilent || !this.session.nodeOf(entry.communityId)?.sync.isCurrent) return ''
    // those behind one that waits for somebody wait for the same
    return this.queued.find((one) => goesByItself(one) && scopeOf(one) === scope && one.error !== undefined)?.error
  }

  async load() {
    for (const { value } of await this.session.store.range(under(folder), Queued))
      this.#queued.set(value.localId, value)
  }

  /** What was written before now is for those who could read it then. */
  async add(
    entry: Pick<Queued, 'localId' | 'communityId' | 'channelId' | 'content'> & Partial<Pick<Queued, 'threadId'>>,
    readers: readonly string[] = this.#readersOf(entry),
  ) {
    const newest = this.queued.at(-1)?.queuedAt ?? 0
    const queuedAt = Math.max(Date.now(), newest + 1)
    const fresh = { error: undefined, failed: false, asksAuthor: false, refusedAt: 0 }
    const queued = { threadId: '', ...entry, queuedAt, readers, ...fresh }
    const { node, community } = this.session.community(entry.communityId)
    const goesNow = node.sync.isCurrent && !isAmongFew(community, entry.channelId)
    try {
      // thousands may read there, and whoever comes in this moment is only named
      const kept = goesNow ? { ...queued, readers: [] } : queued
      await this.#keep(queued, this.session.files.stored(filesIn(entry.content)), kept)
    } catch (error) {
      this.#queued.delete(entry.localId)
      this.session.files.forgotten(filesIn(entry.content))
      throw error
    }
  }

  /** What the person sends, also once more, is for whoever is there now. */
  async send(localId: string) {
    const entry = this.#queued.get(localId)
    if (entry?.failed || entry?.asksAuthor) {
      await this.#keep({
        ...entry,
        readers: this.#readersOf(entry),
        failed: false,
        asksAuthor: false,
        error: undefined,
      })
    }
    if (entry) await this.#askAgain(entry.communityId)
    await this.#send(localId)
  }

  #readersOf({ communityId, channelId }: Pick<Queued, 'communityId' | 'channelId'>) {
    const { node, community } = this.session.community(communityId)
    // no conversation is a crowd: whoever runs its node can't say so, and then let somebody in unseen
    const isKnown = community.about?.kind !== 'community' || node.copy.hasAllMembers(community)
    return isKnown ? [...peopleReading(community, channelId)] : []
  }

  /** An invitation ends some day, and is gone once its sender was blocked for a while: each message brings it again. */
  async #askAgain(communityId: string) {
    this.#askedBack.delete(communityId)
    const community = this.session.nodeOf(communityId)?.copy.communities.get(communityId)
    const [asked] = community?.about?.kind === 'direct' ? community.all(invited).keys() : []
    // the message waits all the same
    if (asked !== undefined) await this.askBack(communityId, asked).catch(() => {})
  }

  /** Ends when the message is delivered, after those of its channel that were written before it. */
  async #send(localId: string) {
    const entry = this.#queued.get(localId)
    if (!entry) return
    const scope = scopeOf(entry)
    const earlier = this.queued.filter(
      (one) => goesByItself(one) && scopeOf(one) === scope && one.queuedAt < entry.queuedAt,
    )
    const filesBefore = earlier.map((one) => this.#bringFiles(one)?.first)
    await this.#bringFiles(entry)?.done
    await Promise.all(filesBefore)
    const before = this.#sending.get(scope) ?? Promise.resolve()
    const sent = before.then(() => this.#sendUpTo(localId, scope))
    this.#sending.set(
      scope,
      sent.catch(() => {}),
    )
    await sent
  }

  /** Sends what waits for nodes that can be reached now; answers how many went. */
  async flush() {
    const waiting = this.queued.filter(
      (entry) => goesByItself(entry) && this.session.nodeOf(entry.communityId)?.sync.isCurrent,
    )
    const sent = await Promise.allSettled(waiting.map(({ localId }) => this.#send(localId)))
    return sent.filter(({ status }) => status === 'fulfilled').length
  }

  /** A conversation of two goes on at another node, where its channel is another one. */
  async goOnIn(communityId: string, channelId: string) {
    for (const entry of this.queued) {
      // it may have been tried in between, when neither was there
      if (entry.communityId === communityId)
        await this.#keep({ ...entry, channelId, failed: false, asksAuthor: false, error: undefined })
    }
    await this.flush()
  }

  async discard(localId: string) {
    const entry = this.#queued.get(localId)
    this.#queued.delete(localId)
    this.#brought.delete(localId)
    if (entry)
      await this.session.store.write([remove(keyOf(entry)), ...this.session.files.forgotten(filesIn(entry.content))])
  }

  /** What waits for a community ends with it: whoever comes back some day says something else. */
  async end(communityId: string) {
    for (const entry of this.queued) if (entry.communityId === communityId) await this.discard(entry.localId)
  }

  async #sendUpTo(localId: string, scope: string) {
    for (const entry of this.queued) {
      if (!goesByItself(entry) || scopeOf(entry) !== scope || this.#lacksFiles(entry)) continue
      if (!this.#queued.has(localId)) return
      try {
        await this.session.retryWhileMoving(entry.communityId, entry.channelId, (place) => this.#write(entry, place))
      } catch (error) {
        const waits = await this.#keepReason(entry, error)
        // a refused message doesn't hold up those behind it
        if (waits || entry.localId === localId) throw error
        continue
      }
      await this.discard(entry.localId)
      if (entry.localId === localId) return
    }
    if (this.#queued.has(localId)) throw CoreError.told(this.#queued.get(localId)?.error ?? 'no such message')
  }

  /** Notes why a message didn't go; true where it goes by itself later. */
  async #keepReason(entry: Queued, error: unknown) {
    const asksAuthor = isRefusal(error, gaveUp)
    const isAway = error instanceof ConnectionLost || isRefusal(error, hasMoved)
    const lacksRoom = isRefusal(error, nodeDiskFull)
    const waits = isAway || lacksRoom || error instanceof Waits
    // the connection may be back already, and a community that is on its way somewhere is there in a moment
    if (isAway) this.session.after(retryMs, () => this.flush())
    if (lacksRoom) {
      // once for all that wait
      this.#stopWaitingForRoom()
      this.#stopWaitingForRoom = this.session.after(diskFullRetryMs, () => this.flush())
    }
    const told = asksAuthor ? this.#newcomersText(entry) : isAway ? undefined : messageOf(error)
    const waitMs = told === undefined ? 0 : waitIn(told)
    if (waitMs > 0) this.session.after(waitMs, () => this.session.events.emit(entry.communityId))
    // its author may have thrown it away meanwhile
    if (this.#queued.has(entry.localId))
      await this.#keep({ ...entry, failed: !waits && !asksAuthor, asksAuthor, error: told, refusedAt: Date.now() })
    return waits
  }

  /** Files go before their message takes its turn: whatever is written after a large one doesn't wait for it. */
  #bringFiles(entry: Queued) {
    const { localId, content } = entry
    const known = this.#bringing.get(localId)
    if (known || filesIn(content).length === 0) return known
    const bring = async () => {
      try {
        await this.session.retryWhileMoving(entry.communityId, entry.channelId, (place) => this.#prepare(entry, place))
        this.#brought.add(localId)
      } catch (error) {
        await this.#keepReason(entry, error)
        throw error
      } finally {
        this.#bringing.delete(localId)
      }
    }
    const done = bring()
    const bringing = { done, first: Promise.race([done.catch(() => {}), this.session.wait(filesFirstMs)]) }
    this.#bringing.set(localId, bringing)
    return bringing
  }

  #lacksFiles({ localId, content }: Queued) {
    return filesIn(content).length > 0 && !this.#brought.has(localId)
  }

  async #prepare({ communityId, channelId, content }: Queued, { node, community }: ChannelPlace) {
    await this.#demandSomebody(community, channelId)
    await this.session.files.upload(node, communityId, channelId, filesIn(content))
  }

  async #write(entry: Queued, place: ChannelPlace) {
    const { communityId, channelId, localId, threadId, content, readers } = entry
    const { node, community } = place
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
      files: filesIn(content).map(({ fileId }) => fileId),
    })
    await written.finally(() => this.#askedAt.delete(scope))
    // a full disk is no reason to send it again
    await this.session.files.keep({ communityId, channelId, messageId: localId }, content).catch(() => {})
  }

  /** Whoever accepts a conversation reads from then on: what is written before waits for the first who does. */
  async #demandSomebody(community: Community, channelId: string) {
    const { me } = this.session
    if (community.about?.kind === 'community') return
    if (community.readers(channelId).some(({ userId }) => userId !== me)) return
    const asked = [...community.all(invited).keys()]
    const partner = theTwo(community).find((userId) => userId !== me)
    const [first = partner] = asked
    if (first === undefined) return
    if (asked.length === 0 && !this.#askedBack.has(community.id)) {
      await this.askBack(community.id, first)
      this.#askedBack.add(community.id)
    }
    throw new Waits(
      community.about?.kind === 'direct'
        ? `Not sent yet: it goes by itself when ${nameIn(community, first)} accepts the conversation.`
        : 'Not sent yet: it goes by itself when somebody accepts the conversation.',
    )
  }

  #newcomersText({ communityId, channelId, readers }: Queued): Refusal {
    const { community } = this.session.community(communityId)
    const newcomers = [...peopleReading(community, channelId)].filter((userId) => !readers.includes(userId))
    const names = newcomers.map((userId) => nameIn(community, userId)).join(', ')
    return `Not sent yet: since you wrote this, others can read here too (${names}). Send it again if they may read it.`
  }

  async #keep(entry: Queued, files: readonly StoredChange[] = [], kept = entry) {
    this.#queued.set(entry.localId, entry)
    await this.session.store.write([put(keyOf(entry), Queued, kept), ...files])
  }
}
