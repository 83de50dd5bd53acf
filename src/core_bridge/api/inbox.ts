/** Mentions and replies from everywhere. */
import { asyncOperation } from '../operations'
import { bool, list, oneOf, record, text, u32, u64, type Value } from '../wire'

export const InboxItemView = record('InboxItemView', {
  communityId: text, // community or conversation of the message
  channelId: text, // channel of the message
  place: text, // name of the community or conversation
  channelName: text, // the channel's name
  direct: bool, // it comes from a direct conversation
  messageId: text, // the message
  authorId: text, // the author's id
  authorName: text, // the author's name
  text: text, // message text with markup
  at: u64, // time of the message, milliseconds since 1970
  kind: oneOf('mention', 'reply'),
  threadId: text, // the thread in which it stands; empty: in the channel itself
})
export type InboxItemView = Value<typeof InboxItemView>

export const mentions = asyncOperation(172, { limit: u32 }, list(InboxItemView))
