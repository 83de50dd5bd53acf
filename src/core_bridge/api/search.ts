/** Finding messages. */
import { asyncOperation } from '../operations'
import { list, record, text, u64, unused, type Value } from '../wire'

export const SearchHitView = record('SearchHitView', {
  channelId: text, // channel of the message
  channelName: text, // the channel's name
  authorName: text, // the author's name
  text: text, // message text
  sentAt: u64, // time of sending, milliseconds since 1970
  unused6: unused(text),
  threadId: text, // root message of the thread it lies in; empty: none
  authorId: text, // the author's id; empty where they are at home in another community
})
export type SearchHitView = Value<typeof SearchHitView>

export const searchMessages = asyncOperation(246, { communityId: text, query: text }, list(SearchHitView))
