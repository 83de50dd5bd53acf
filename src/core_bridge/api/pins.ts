/** Pinned messages. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u64, type Value } from '../wire'
import { LineView } from './messages'

export const PinView = record('PinView', {
  messageId: text, // the pinned message
  pinnedBy: text, // name of the person who pinned it
  pinnedAt: u64, // time of pinning, milliseconds since 1970
  line: optional(LineView), // the message itself; absent: no longer available
  threadId: text, // id of the thread; empty: written in the channel itself
})
export type PinView = Value<typeof PinView>

export const pinMessage = asyncOperation(
  205,
  { communityId: text, channelId: text, messageId: text, pinned: bool },
  nothing,
)
export const pinnedMessages = asyncOperation(206, { communityId: text, channelId: text }, list(PinView))
