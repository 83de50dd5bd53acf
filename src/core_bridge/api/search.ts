/** Searching for messages. */
import { asyncOperation } from '../operations'
import { list, record, text, u64, unused, type Value } from '../wire'

export const SearchHitView = record('SearchHitView', {
  channelId: text, // channel of the message
  channelName: text,
  authorName: text,
  text: text, // message text
  sentAt: u64, // time of sending, milliseconds since 1970
  unused6: unused(text),
  threadId: text, // id of the thread; empty: written in the channel itself
  authorId: text, // the author's id; empty for announcements from another community
})
export type SearchHitView = Value<typeof SearchHitView>

export const searchMessages = asyncOperation(246, { communityId: text, query: text }, list(SearchHitView))
