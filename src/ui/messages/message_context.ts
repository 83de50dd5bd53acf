/** Where messages stand and what can be done there. */
import type { LineView } from '../../core_bridge/core'
import { attempt } from '../../toolkit/attempt'
import type { EmojiOf } from '../emoji/emoji_token'
import type { ChannelIds, MessageIds } from './message_ids'

export interface MessageContext extends ChannelIds {
  /** The signed-in person. */
  readonly me: string
  readonly canReact: boolean
  /** A forum's post: its first line is the title. */
  readonly postId?: string
  /** Draws the community's own emoji. */
  readonly emojiOf?: EmojiOf
  /** Shows what has changed. */
  readonly refresh: () => unknown
  /** Shows who somebody is. */
  readonly showPerson?: (userId: string) => void
  readonly reply?: (line: LineView) => void
  readonly openThread?: (messageId: string) => void
  readonly jumpTo?: (messageId: string) => void
}

/** By what the core finds a message. */
export const idsOf = ({ id }: LineView, { communityId, channelId }: MessageContext): MessageIds => ({
  communityId,
  channelId,
  messageId: id,
})

/** Makes a change that the person asked for; `failed` words a failure. */
export const changeMessage = async (
  context: MessageContext,
  work: () => Promise<unknown>,
  failed: (error: string) => string,
) => {
  if (await attempt(work, failed)) await context.refresh()
}
