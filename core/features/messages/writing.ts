/** Stores what people and bots write: messages, replies in threads, reactions and votes. Also edits and deletes it. */
import type { Refusal } from '../../../src/core_bridge/native_core'
import { decode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { isAttaching, mostFiles } from '../../model/attached'
import {
  authorNow,
  ChannelRight,
  isInTimeout,
  isSparedSlowMode,
  mayInChannel,
  presentRights,
} from '../../model/community'
import { isId } from '../../model/ids'
import { sameBytes } from '../../model/keys'
import { channelScope } from '../../model/kind'
import { countMentions } from '../../model/mentions'
import { mentionsTooMany, protectionOf, raidPauseSeconds } from '../../model/protection'
import { Content, longestText, message, Reaction, reaction, reply, vote, voteId } from '../../model/rows'
import { isWrittenNow } from '../../model/said'
import { minuteMs } from '../../model/times'
import { durationText } from '../../model/waits'
import { ChannelKeys } from '../../node/channel_keys'
import type { SignedIn } from '../../node/connection'
import { type Guard, type OfChannel, type SeenChannel, whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { SlowMode } from '../../node/rates'
import { demand, inTimeout, refuse } from '../../node/rules'
import type { NewKey, Writing } from '../../protocol/node_operations'
import { unpin } from '../pins/pinning'
import { limitsOf } from '../protection/node'
import { mostReactions } from './model'

export const largestBox = 64 * 1024
/** For a reaction or a vote: twice what one takes. Everybody gets all those of a message in one piece. */
const largestAnswer = 256
/** Beside its files a message can have a picture, and the picture of a link preview. */
const mostAttached = mostFiles + 2
/** Limit for one account. It is high enough for what was queued while the node was offline. */
const writingsAMinute = 120
/** Each search goes through all devices that may read the channel. */
const keySearchesAMinute = 300

const readOpen = (box: Uint8Array) => {
  try {
    return decode(Content, box)
  } catch {
    return refuse('bad open message')
  }
}

export const findMessage = ({ rows }: HomeNode, scope: string, id: string) => {
  for (const kind of [message, reply]) {
    const row = rows.find(scope, kind, id)
    if (row?.value) return { kind, born: row.born, sealedWith: row.sealedWith, content: decode(kind.codec, row.value) }
  }
  return undefined
}

export interface SeenMessage extends SeenChannel {
  readonly messageId: string
  readonly known: NonNullable<ReturnType<typeof findMessage>>
}

/** Lets in everybody who sees the message's channel, and finds deleted messages too. */
export const whoSeesMessage: Guard<OfChannel & { readonly messageId: string }, SeenMessage> = (node, args, who) => {
  const seen = whoSeesChannel(node, args, who)
  const { messageId } = args
  return { ...seen, messageId, known: findMessage(node, seen.scope, messageId) ?? refuse('no such message') }
}

export const whoMayDelete: typeof whoSeesMessage = (node, args, who) => {
  const seen = whoSeesMessage(node, args, who)
  const isOwn = seen.known.content.authorId === who.accountId
  demand(isOwn || mayInChannel(seen.community, seen.channelId, who.accountId, ChannelRight.manageMessages))
  return seen
}

/** Deletes a message's content, files, reactions and pin. The empty message stays. */
export const withdraw = (
  node: HomeNode,
  { community, channelId, messageId, known }: Omit<SeenMessage, 'row' | 'scope'>,
) => {
  const { rows, files } = node
  const scope = channelScope(community.id, channelId)
  const { authorId, sentAt, threadId, device, origin, author } = known.content
  // reactions and votes have the same birth as their message
  for (const { kind, id } of rows.history(scope, known.born, known.born + 1)) {
    if (kind === reaction.number) rows.remove(scope, reaction, id)
    if (kind === vote.number) rows.remove(scope, vote, id)
  }
  unpin(node, scope, messageId)
  files.removeAttached(community.id, channelId, messageId)
  const empty = { keys: [], box: new Uint8Array(), signature: new Uint8Array(), editedAt: 0, edition: 0 }
  const withdrawn = { authorId, device, sentAt, threadId, origin, author, withdrawn: true, ...empty }
  // `sealedWith` stays, so that only pages that could read the message are told of its deletion
  rows.put(scope, known.kind, messageId, withdrawn, { born: known.born, sealedWith: known.sealedWith ?? undefined })
}

const demandRight = (
  { community, channelId }: SeenChannel,
  { accountId }: SignedIn,
  right: number,
  refusal: Refusal,
) => {
  const now = Date.now()
  if (presentRights(community, channelId, accountId, now) & right) return
  refuse(isInTimeout(community, accountId, now) ? inTimeout : refusal)
}

/** Checks the content in a channel that isn't encrypted, and returns how many people it mentions. */
const checkOpen = ({ community, channelId, row }: SeenChannel, { accountId }: SignedIn, box: Uint8Array) => {
  if (row.encrypted) return 0
  const content = readOpen(box)
  const { text } = content
  const author = authorNow(community, channelId, accountId)
  demand(text.length <= longestText, 'message too long (at most 4000 characters)')
  demand(!text.includes('<@everyone>') || author.mayCallEverybody, 'You may not mention @everyone in this community.')
  demand(
    !isAttaching(content) || mayInChannel(community, channelId, accountId, ChannelRight.attach),
    "You can't attach files in this channel.",
  )
  const { mentionsPerMessage } = protectionOf(community)
  demand(
    !mentionsTooMany(community, author, text),
    `this community allows at most ${mentionsPerMessage} mentions in a message`,
  )
  return countMentions(text)
}

const writtenBy = ({ accountId, deviceId }: SignedIn, { keys, box, signature, edition }: Writing) => ({
  authorId: accountId,
  device: deviceId,
  keys,
  box,
  signature,
  edition,
})

const sealedWith = ({ keys }: Writing) => keys.join(' ') || undefined

class Writings {
  readonly #keys: ChannelKeys
  readonly #slowMode = new SlowMode()

  constructor(private readonly node: HomeNode) {
    this.#keys = new ChannelKeys(node)
  }

  /**
   * Stores a new or edited message, reaction or vote. Returns false if the page has to update its copy and try again, for
   * example because the readers of the channel have changed.
   */
  put(writing: Writing, who: SignedIn): boolean {
    const { kind, id, belongsTo, box } = writing
    const seen = whoSeesChannel(this.node, writing, who)
    demand(kind === vote.number ? id === voteId(belongsTo, who.accountId) : isId(id), 'bad message id')
    const isAnswer = kind === reaction.number || kind === vote.number
    demand(box.length <= (isAnswer ? largestAnswer : largestBox), 'message too big')
    const tooFast = isAnswer ? "you're reacting too fast" : "you're sending messages too fast"
    this.node.rates.demand(`${who.accountId} writes`, writingsAMinute, minuteMs, tooFast)
    this.node.countReceived(who, box.length)
    if (isAnswer) return this.#putAnswer(seen, writing, who)
    return writing.edits ? this.#putEdit(seen, writing, who) : this.#putMessage(seen, writing, who)
  }

  /** Stores a key for the present readers of a channel, unless they have one. */
  offerKey({ community, channelId, row }: SeenChannel, key: NewKey | undefined, who: SignedIn) {
    if (row.encrypted && key) this.#keys.offer(community, channelId, key, who)
  }

  findKeys({ community, channelId }: SeenChannel, who: SignedIn) {
    const tooOften = 'too many requests; slow down'
    this.node.rates.demand(`${who.accountId} looks for keys`, keySearchesAMinute, minuteMs, tooOften)
    return this.#keys.find(community, channelId, who)
  }

  #checkSlowMode({ community, channelId, scope, row }: SeenChannel, { accountId }: SignedIn, messageId: string) {
    const seconds = Math.max(row.slowModeSeconds, raidPauseSeconds(community, accountId, Date.now()))
    if (seconds === 0 || isSparedSlowMode(community, channelId, accountId)) return
    const wait = this.#slowMode.trySending(`${scope}/${accountId}`, messageId, seconds * 1000)
    demand(wait === 0, `slow mode is on; you can send again in ${durationText(wait)}`)
  }

  /**
   * Whether the content is sealed with the key of the channel's present readers. An edit, reaction or vote must also be sealed
   * with the key of its message, `firstKey`.
   */
  #isSealedRight({ community, channelId, row }: SeenChannel, writing: Writing, who: SignedIn, firstKey?: string) {
    const present = row.encrypted ? this.#keys.updateKey(community, channelId, writing.newKey, who) : undefined
    if (row.encrypted && (present === undefined || writing.keys.at(-1) !== present)) return false
    const right = new Set([firstKey, present].filter((key) => key !== undefined))
    demand(writing.keys.join() === [...right].join(), 'payload does not match the channel mode')
    return true
  }

  #putMessage(seen: SeenChannel, writing: Writing, who: SignedIn) {
    const { rows, files } = this.node
    const { id, belongsTo, box, files: attached } = writing
    const { community, channelId } = seen
    const kind = belongsTo === '' ? message : reply
    const stored = findMessage(this.node, seen.scope, id)
    if (stored) {
      // sent again because its answer was lost
      demand(stored.content.authorId === who.accountId, 'bad message id')
      return true
    }
    demandRight(seen, who, ChannelRight.send, "You can't send messages in this channel.")
    const mentions = checkOpen(seen, who, box)
    // The page writes the time into a new message, and people see it: it must be the present time. A page with a wrong clock
    // gets the node's time with the answer, and tries again.
    if (!isWrittenNow(writing.edition, Date.now())) return false
    demand(kind === message || findMessage(this.node, seen.scope, belongsTo)?.kind === message, 'no such message')
    demand(attached.length <= mostAttached, 'Up to 5 files can go with one message.')
    if (attached.length > 0) demandRight(seen, who, ChannelRight.attach, "You can't attach files in this channel.")
    limitsOf(this.node).demand(community, channelId, who.accountId, id, mentions)
    this.#checkSlowMode(seen, who, id)
    if (!this.#isSealedRight(seen, writing, who)) return false
    const author = authorNow(community, channelId, who.accountId)
    const fresh = { sentAt: Date.now(), editedAt: 0, withdrawn: false, threadId: belongsTo, author }
    rows.put(seen.scope, kind, id, { ...writtenBy(who, writing), ...fresh }, { sealedWith: sealedWith(writing) })
    const areStored = files.attach(attached, id, who.accountId, community.id, channelId)
    demand(areStored, 'That file is no longer there.')
    return true
  }

  #putEdit(seen: SeenChannel, writing: Writing, who: SignedIn) {
    const before = findMessage(this.node, seen.scope, writing.id)
    if (!before || before.content.authorId !== who.accountId || before.content.withdrawn)
      return refuse('no such message')
    const isCopiedAnnouncement = before.content.origin !== undefined
    demand(!isCopiedAnnouncement, 'no such message')
    demandRight(seen, who, ChannelRight.send, "You can't send messages in this channel.")
    checkOpen(seen, who, writing.box)
    const isSentAgain = sameBytes(writing.signature, before.content.signature)
    if (isSentAgain) return true
    // race: if another device has edited the message since, the page updates its copy and tries again
    if (writing.edition <= before.content.edition) return false
    if (!this.#isSealedRight(seen, writing, who, before.content.keys[0])) return false
    const author = authorNow(seen.community, writing.channelId, who.accountId)
    const edited = { ...before.content, ...writtenBy(who, writing), editedAt: Date.now(), author }
    this.node.rows.put(seen.scope, before.kind, writing.id, edited, {
      born: before.born,
      sealedWith: sealedWith(writing),
    })
    return true
  }

  /** In encrypted channels the node can't compare the emoji, so it counts the reactions of each person. */
  #limitReactions(scope: string, born: number, { accountId }: SignedIn) {
    const own = this.node.rows
      .containing(scope, reaction, born, accountId)
      .filter(({ value }) => value && decode(Reaction, value).authorId === accountId)
    demand(own.length < mostReactions, 'A message can have at most 20 different reactions.')
  }

  /** Stores a reaction or vote. It gets the same birth as its message, so that both are copied together. */
  #putAnswer(seen: SeenChannel, writing: Writing, who: SignedIn) {
    const { rows } = this.node
    const { id, belongsTo } = writing
    const kind = writing.kind === vote.number ? vote : reaction
    if (kind === reaction && rows.find(seen.scope, reaction, id)) return true
    const answered = findMessage(this.node, seen.scope, belongsTo)
    if (!answered || answered.content.withdrawn) return refuse('no such message')
    demandRight(seen, who, ChannelRight.react, "You can't add reactions in this channel.")
    if (kind === reaction) this.#limitReactions(seen.scope, answered.born, who)
    const before = kind === vote ? rows.read(seen.scope, vote, id) : undefined
    const isSentAgain = before && sameBytes(writing.signature, before.signature)
    if (isSentAgain) return true
    if (before && writing.edition <= before.edition) return false
    if (!this.#isSealedRight(seen, writing, who, answered.content.keys[0])) return false
    const answer = { ...writtenBy(who, writing), messageId: belongsTo, sentAt: Date.now() }
    rows.put(seen.scope, kind, id, answer, { born: answered.born, sealedWith: sealedWith(writing) })
    return true
  }
}

export const writings = part((node: HomeNode) => new Writings(node))
