/** What the rows of a message list need to know about their channel, and what they can do there. */
import type { LineView } from '../../core_bridge/core'
import { attempt } from '../../toolkit/attempt'
import type { EmojiOf } from '../emoji/emoji_token'
import type { ChannelIds, MessageIds } from './message_ids'

export interface MessageContext extends ChannelIds {
  /** The signed-in person's id. */
  readonly me: string
  readonly canReact: boolean
  /** The ids of the people whom the person has blocked. */
  readonly blocked?: ReadonlySet<string>
  /** The list shows one thread. Replies to the person aren't highlighted there, only mentions. */
  readonly isThread?: boolean
  /** The id of a forum's post, whose first line is its title. */
  readonly postId?: string
  /** Draws the community's own emoji. */
  readonly emojiOf?: EmojiOf
  /** Reloads the messages after a change. */
  readonly refresh: () => unknown
  /** Opens a person's profile. */
  readonly showPerson?: (userId: string) => void
  /** Starts a reply that quotes the message. Undefined in a thread, and where the person can't write. */
  readonly reply?: (line: LineView) => void
  readonly openThread?: (messageId: string) => void
  /** The number of unread mentions and replies to the person in a message's thread. */
  readonly callsIn?: (messageId: string) => number
  readonly jumpTo?: (messageId: string) => void
}

/** The ids by which the core finds a message. */
export const idsOf = ({ id }: LineView, { communityId, channelId }: MessageContext): MessageIds => ({
  communityId,
  channelId,
  messageId: id,
})

/** Makes a change that the person asked for. If it fails, a notice says so, worded by `failed`. */
export const changeMessage = async (
  context: MessageContext,
  work: () => Promise<unknown>,
  failed: (error: string) => string,
) => {
  if (await attempt(work, failed)) await context.refresh()
}
