/**
 * Feeds: the application sends the token of the last answer, and gets the whole list again only if something has changed. Also
 * read marks, new messages and the event stream.
 */
import { asyncOperation, streamOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, type Value } from '../wire'
import { CommunityView } from './communities'
import { MemberView } from './members'
import { LineView } from './messages'
import { ModerationView } from './roles'

export const CommunitiesUpdate = record('CommunitiesUpdate', {
  token: text, // version token to send with the next request
  communities: optional(list(CommunityView)), // complete list of communities and conversations; absent: nothing changed
})
export type CommunitiesUpdate = Value<typeof CommunitiesUpdate>

export const LinesUpdate = record('LinesUpdate', {
  token: text, // version token to send with the next request
  lines: optional(list(LineView)), // complete list of the requested lines; absent: nothing changed
})
export type LinesUpdate = Value<typeof LinesUpdate>

export const MembersUpdate = record('MembersUpdate', {
  token: text, // version token to send with the next request
  members: optional(list(MemberView)), // complete list of the community's members; absent: nothing changed
})
export type MembersUpdate = Value<typeof MembersUpdate>

export const ModerationUpdate = record('ModerationUpdate', {
  token: text, // version token to send with the next request
  moderation: optional(ModerationView), // the user's rights and the roles; absent: nothing changed
})
export type ModerationUpdate = Value<typeof ModerationUpdate>

export const NewMessageView = record('NewMessageView', {
  communityId: text, // community or conversation of the message
  channelId: text,
  communityName: text, // community's name, shown as the notification's sub-text
  channelName: text, // channel's name, in the notification title after the author
  authorName: text,
  text: text, // message text with markup
  mentionsMe: bool, // the message mentions the user
  direct: bool, // it was sent in a direct or group conversation
  missedCall: bool, // a notice of a missed call; notifications show a fixed text instead
  threadId: text, // id of the thread; empty: written in the channel itself
})
export type NewMessageView = Value<typeof NewMessageView>

/**
 * Whether a channel has older messages that can't be read here: none, those from before the user could read the channel, or
 * those from before this device was added.
 */
export const Earlier = oneOf('nothing', 'before_person', 'before_device')
export type Earlier = Value<typeof Earlier>

// `cleanUp`, `dataChanged`, `ensureCommunity` and `lazyLines` are for cores that answer with a part first, and complete it
// later. Answers of the one in this repository are always complete.
export const cleanUp = asyncOperation(44, {}, u32)
export const communitiesUpdate = asyncOperation(50, { token: text }, CommunitiesUpdate)
export const dataChanged = asyncOperation(64, {}, bool)
export const earlierMessages = asyncOperation(410, { communityId: text, channelId: text }, Earlier)
export const ensureCommunity = asyncOperation(88, { communityId: text }, bool)
export const eventStream = streamOperation(90)
export const lazyLines = asyncOperation(147, { communityId: text }, bool)
export const linesUpdate = asyncOperation(
  151,
  { communityId: text, channelId: text, limit: optional(u32), token: text },
  LinesUpdate,
)
export const markRead = asyncOperation(155, { communityId: text, channelId: text }, nothing)
export const markThreadRead = asyncOperation(409, { communityId: text, channelId: text, threadId: text }, nothing)
export const membersUpdate = asyncOperation(171, { communityId: text, token: text }, MembersUpdate)
export const moderationUpdate = asyncOperation(177, { communityId: text, token: text }, ModerationUpdate)
export const newMessages = asyncOperation(184, {}, list(NewMessageView))
/** Fetches this many messages of each channel that has older ones. Returns the number of these channels. */
export const prefetchRecent = asyncOperation(210, { amount: u32 }, u32)
export const sync = asyncOperation(355, {}, nothing)
export const syncCommunity = asyncOperation(356, { communityId: text }, nothing)
export const threadLines = asyncOperation(
  359,
  { communityId: text, channelId: text, threadId: text, token: text },
  LinesUpdate,
)
