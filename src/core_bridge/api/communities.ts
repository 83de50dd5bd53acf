/** Communities as a whole; conversations are listed with them. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'
import { CategoryView, ChannelView } from './channels'
import { DeclinedView } from './conversations'
import { PermsView } from './roles'

/** A conversation is a small community too. */
export const CommunityKind = oneOf('community', 'direct', 'group')
export type CommunityKind = Value<typeof CommunityKind>

export const CommunityView = record('CommunityView', {
  communityId: text, // id of the community or conversation
  name: text, // display name
  initials: text, // short text on its rail tile when it has no picture
  serverAddress: text, // address of the server that holds it
  memberCount: u32,
  canManage: bool, // the user may manage the community, its channels and its categories
  channels: list(ChannelView), // its channels in display order
  kind: CommunityKind,
  userIds: list(text), // people of a conversation, the other person first
  pendingNames: list(text), // people who have not accepted the conversation yet
  declined: list(DeclinedView), // people who declined the conversation
  isOwner: bool, // the user owns it
  unreadCount: u32, // number of unread messages
  mentionCount: u32, // number of unread mentions; above 0 replaces the unread count on the badge
  categories: list(CategoryView), // its categories in display order
  unused16: unused(bool),
  canReadLog: bool, // the user may read the moderation log
  idleMinutes: u32, // idle minutes before the move to the AFK channel; 0: never
  timeoutUntil: u64, // end of the user's own timeout, milliseconds since 1970; 0: none
  perms: PermsView, // what the user may do there
})
export type CommunityView = Value<typeof CommunityView>

export const communities = asyncOperation(49, {}, list(CommunityView))
export const communityIcon = asyncOperation(53, { communityId: text }, optional(bytes))
export const createCommunity = asyncOperation(59, { name: text }, text)
export const deleteCommunity = asyncOperation(68, { communityId: text }, nothing)
export const leaveCommunity = asyncOperation(148, { communityId: text }, nothing)
export const setCommunityIcon = asyncOperation(267, { communityId: text, picture: optional(bytes) }, nothing)
export const transferOwnership = asyncOperation(361, { communityId: text, userId: text }, nothing)
