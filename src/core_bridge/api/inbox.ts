/** The inbox: mentions of the user and replies to them, from all communities and conversations. */
import { asyncOperation } from '../operations'
import { bool, list, oneOf, record, text, u32, u64, type Value } from '../wire'

export const InboxItemView = record('InboxItemView', {
  communityId: text, // community or conversation of the message
  channelId: text, // channel of the message
  place: text, // name of the community or conversation
  channelName: text,
  direct: bool, // it comes from a direct conversation
  messageId: text,
  authorId: text,
  authorName: text,
  text: text, // message text with markup
  at: u64, // time of the message, milliseconds since 1970
  kind: oneOf('mention', 'reply'),
  threadId: text, // id of the thread; empty: written in the channel itself
})
export type InboxItemView = Value<typeof InboxItemView>

export const mentions = asyncOperation(172, { limit: u32 }, list(InboxItemView))
