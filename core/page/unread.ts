/**
 * Counts the unread messages of each channel. Counts are updated when messages arrive, and stored, so that a start with a
 * hundred thousand unread messages needn't read them.
 */

import { text, u32, u64, type Value } from '../../src/core_bridge/wire'
import { authorThen } from '../model/community'
import { field, growing } from '../model/growing'
import { channelScope } from '../model/kind'
import { mentionedIn } from '../model/mentions'
import { mentionsTooMany } from '../model/protection'
import type { Said } from '../model/said'
import type { ChannelCopy } from './channel_copy'
import { isHiddenByFilter } from './hidden'
import type { NodeClient } from './node_client'
import type { Arrived } from './node_copy'
import type { Session } from './session'
import { put, under } from './store'

const Tally = growing({
  /** The person had read everything up to this birth. */
  readUpTo: field(1, u64),
  /** The birth of the newest message that is counted. */
  upTo: field(2, u64),
  unread: field(3, u32),
  /** How many of them mention the person, or answer them (`mentionsMe`). */
  calls: field(4, u32),
  /** The thread with the first of these calls; empty if none is in a thread. */
  callingThread: field(5, text),
})
type Tally = Value<typeof Tally>

/** Whether a message mentions the person, by name or as part of everyone, or answers them. */
export const mentionsMe = ({ me }: Session, { community, channelId }: ChannelCopy, said: Said) => {
  const { authorId, content, isCopied } = said
  // a copied announcement calls people in the community that it comes from
  if (authorId === me || isCopied) return false
  if (content.replyAuthorId === me) return true
  const mentioned = mentionedIn(content.text)
  // first, because most messages mention nobody, and it takes longer to find out what the author was allowed to do
  if (mentioned.length === 0) return false
  const author = authorThen(community, channelId, said)
  if (mentionsTooMany(community, author, content.text)) return false
  return mentioned.includes(me) || (author.mayCallEverybody && mentioned.includes('everyone'))
}

/**
 * Up to which birth messages like this one are read. In a thread that has a mark of its own, a message that calls the person is
 * unread until they open the thread. Others are also read if the channel is.
 */
const readUpTo = (session: Session, { copy }: NodeClient, channel: ChannelCopy, said: Said) => {
  const threadMark = said.threadId === '' ? undefined : copy.threadMark(channel, said.threadId)
  if (threadMark === undefined) return copy.readUpTo(channel)
  return mentionsMe(session, channel, said) ? threadMark : Math.max(threadMark, copy.readUpTo(channel))
}

export const isUnread = (session: Session, node: NodeClient, channel: ChannelCopy, said: Said) =>
  said.born > readUpTo(session, node, channel, said) &&
  said.authorId !== session.me &&
  !said.withdrawn &&
  !session.isBlocked(said.authorId) &&
  !isHiddenByFilter(session, channel, said)

/** The unread messages that memory holds, newest first. */
export const unreadIn = (session: Session, node: NodeClient, channel: ChannelCopy) =>
  [...channel.after(node.copy.lowestReadMark(channel))].filter((said) => isUnread(session, node, channel, said))

const scopeOf = ({ community, channelId }: ChannelCopy) => channelScope(community.id, channelId)

/** The thread of the earliest call in a thread. Expects the newest call first. */
const firstThread = (calls: readonly Said[]) => calls.findLast(({ threadId }) => threadId !== '')?.threadId ?? ''

/** No higher number is shown. Beyond it, a deleted message makes no visible difference, so the count isn't corrected. */
const mostShown = 99

export class Unread {
  /** By the node's address and the channel's scope. */
  readonly #tallies = new Map<string, Tally>()

  constructor(private readonly session: Session) {}

  /** Call this when the node's copy is loaded. Where no valid count is stored, the unread messages are loaded for counting. */
  async load(node: NodeClient) {
    const folder = this.#folder(node)
    for (const { key, value } of await this.session.store.range(under(folder), Tally)) {
      this.#tallies.set(key, value)
    }
    const uncounted = [...node.copy.channels.values()].filter(
      (channel) => channel.copiedRange.newest > node.copy.lowestReadMark(channel) && !this.#counted(node, channel),
    )
    await Promise.all(uncounted.map((channel) => channel.loadSince(node.copy.lowestReadMark(channel))))
  }

  of(node: NodeClient, channel: ChannelCopy): Omit<Tally, 'readUpTo' | 'upTo'> {
    const from = node.copy.lowestReadMark(channel)
    if (channel.copiedRange.newest <= from) return { unread: 0, calls: 0, callingThread: '' }
    const counted = this.#counted(node, channel)
    if (counted && counted.unread > mostShown) return counted
    if (!channel.holdsAllAfter(from)) {
      if (counted) return counted
      // another device has read a part of them: load the rest, then have the application ask again
      const loaded = channel.loadSince(from)
      loaded.then(() => this.session.events.emit(channel.community.id)).catch(() => {})
    }
    const unread = unreadIn(this.session, node, channel)
    const calls = unread.filter((said) => mentionsMe(this.session, channel, said))
    return { unread: unread.length, calls: calls.length, callingThread: firstThread(calls) }
  }

  /** Counts messages that have just arrived. */
  count(node: NodeClient, arrived: readonly Arrived[]) {
    const channels = new Map<ChannelCopy, Said[]>()
    for (const { channel, said } of arrived) {
      const ofChannel = channels.get(channel)
      if (ofChannel) ofChannel.push(said)
      else channels.set(channel, [said])
    }
    const stored = [...channels].map(([channel, said]) => {
      const tally = this.#tallyAfter(node, channel, said)
      const key = this.#folder(node) + scopeOf(channel)
      this.#tallies.set(key, tally)
      return put(key, Tally, tally)
    })
    // if this fails, the next start counts again
    if (stored.length > 0) this.session.store.write(stored).catch(() => {})
  }

  #tallyAfter(node: NodeClient, channel: ChannelCopy, said: readonly Said[]): Tally {
    const readUpTo = node.copy.readUpTo(channel)
    const upTo = channel.copiedRange.newest
    const first = said[0]?.born ?? 0
    const before = this.#tallies.get(this.#folder(node) + scopeOf(channel))
    const isValid = before?.readUpTo === readUpTo && before.upTo < first
    // what memory holds is counted anew, because messages may have been deleted since
    const keepsFormerCount = isValid && (before.unread > mostShown || !channel.holdsAllAfter(readUpTo))
    if (!keepsFormerCount || node.copy.threadMarks(channel).size > 0)
      return { readUpTo, upTo, ...this.of(node, channel) }
    const unread = said.filter((one) => isUnread(this.session, node, channel, one))
    const calls = unread.filter((one) => mentionsMe(this.session, channel, one))
    return {
      readUpTo,
      upTo,
      unread: before.unread + unread.length,
      calls: before.calls + calls.length,
      callingThread: before.callingThread || firstThread(calls.reverse()),
    }
  }

  #counted(node: NodeClient, channel: ChannelCopy) {
    const tally = this.#tallies.get(this.#folder(node) + scopeOf(channel))
    const isRight = tally?.readUpTo === node.copy.readUpTo(channel) && tally.upTo === channel.copiedRange.newest
    // if threads have marks of their own, messages have to be checked one by one
    return isRight && node.copy.threadMarks(channel).size === 0 ? tally : undefined
  }

  #folder(node: NodeClient) {
    return `unread/${encodeURIComponent(node.copy.address)}/`
  }
}
