/** Bans, timeouts and the moderation log. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'

export const BanView = record('BanView', {
  memberId: text, // the banned person's id
  name: text, // the banned person's name
  bannedBy: text, // name of the moderator
  bannedAt: u64, // time of the ban, milliseconds since 1970
})
export type BanView = Value<typeof BanView>

export const LoggedAction = oneOf(
  'other',
  'created',
  'renamed',
  'picture',
  'kick',
  'ban',
  'unban',
  'role_created',
  'role_changed',
  'role_given',
  'role_taken',
  'channel_created',
  'channel_changed',
  'channel_renamed',
  'slow_mode',
  'pin',
  'unpin',
  'topic',
  'layout', // the order and categories of the channel list
  'moved', // the community to another node
  'owner',
  'nick',
  'overwrite',
  'protection',
  'filters',
  'afk',
  'bot_access',
  'timeout',
  'timeout_ended',
  'channel_kind',
  'forum_tags',
  'server_mute',
  'server_unmute',
  'server_deafen',
  'server_undeafen',
)
export type LoggedAction = Value<typeof LoggedAction>

export const ModLogEntryView = record('ModLogEntryView', {
  action: LoggedAction,
  actor: text, // name of the moderator
  member: text, // name of the member concerned
  channel: text, // name of the channel concerned
  role: text, // name of the role concerned; for "channel_kind" the new kind
  /**
   * Seconds for "timeout", "slow_mode" and "afk". "bot_access": 1 if it was given, 0 if taken. "protection": 1 if raid mode was
   * turned on, 2 if turned off, 0 if something else changed.
   */
  number: u32,
  at: u64, // time of the action, milliseconds since 1970
  reason: text, // the moderator's reason for a timeout; may be empty
})
export type ModLogEntryView = Value<typeof ModLogEntryView>

export const ModLogPage = record('ModLogPage', {
  entries: list(ModLogEntryView), // entries of this page in display order
  more: bool, // a further page exists
})
export type ModLogPage = Value<typeof ModLogPage>

export const TimeoutInfo = record('TimeoutInfo', {
  until: u64, // end of the timeout, milliseconds since 1970
  unused2: unused(text),
  reason: text, // the moderator's reason; may be empty
})
export type TimeoutInfo = Value<typeof TimeoutInfo>

export const bans = asyncOperation(15, { communityId: text }, list(BanView))
export const endTimeout = asyncOperation(87, { communityId: text, userId: text }, nothing)
export const memberTimeout = asyncOperation(169, { communityId: text, userId: text }, optional(TimeoutInfo))
export const moderationLog = asyncOperation(176, { communityId: text, offset: u32, pageSize: u32 }, ModLogPage)
export const setTimeout = asyncOperation(290, { communityId: text, userId: text, seconds: u32, reason: text }, nothing)
/** Lengths of a timeout to choose from, in seconds. */
export const timeoutChoices = syncOperation(360, {}, list(u32))
export const unban = asyncOperation(367, { communityId: text, userId: text }, nothing)
