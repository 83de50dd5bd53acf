/** Bans, timeouts, the moderation log, roles and channel permissions. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { ModerationView, PermsView } from './communities'

export const BanView = record('BanView', {
  memberId: text, // the banned person's id
  name: text, // the banned person's name
  bannedBy: text, // name of who made the ban
  bannedAt: u64, // time of the ban, milliseconds since 1970
})
export type BanView = Value<typeof BanView>

export const ModLogEntryView = record('ModLogEntryView', {
  action: text, // action code, such as "kick" or "role_given"
  actor: text, // name of who did it
  member: text, // name of the member concerned
  channel: text, // name of the channel concerned
  role: text, // name of the role concerned; for "channel_kind" the new kind
  number: u32, // seconds or on/off (1/0), depending on the action
  at: u64, // time of the action, milliseconds since 1970
})
export type ModLogEntryView = Value<typeof ModLogEntryView>

export const ModLogPage = record('ModLogPage', {
  entries: list(ModLogEntryView), // entries of this page in display order
  more: bool, // a further page exists
})
export type ModLogPage = Value<typeof ModLogPage>

export const TimeoutInfo = record('TimeoutInfo', {
  until: u64, // end of the timeout, milliseconds since 1970
  unused2: text,
  reason: text, // the moderator's reason; may be empty
})
export type TimeoutInfo = Value<typeof TimeoutInfo>

export const ChannelPermView = record('ChannelPermView', {
  name: text, // permission key, such as "view", "send" or "connect"
  bit: u32, // its bit in the permission masks
})
export type ChannelPermView = Value<typeof ChannelPermView>

export const OverwriteView = record('OverwriteView', {
  kind: text, // "role" or another word for a member
  targetId: text, // id of the role or member
  name: text, // name of the role or member
  color: optional(u32), // the role's colour 0xRRGGBB; absent: none
  allow: u32, // mask of allowed permissions
  deny: u32, // mask of denied permissions
  editable: bool, // the user may change this overwrite
})
export type OverwriteView = Value<typeof OverwriteView>

export const ChannelOverwritesView = record('ChannelOverwritesView', {
  overwrites: list(OverwriteView), // the channel's saved overwrites
  otherRoles: list(OverwriteView), // roles without an overwrite, offered for a new one
  otherMembers: list(OverwriteView), // members without an overwrite, offered for a new one
  waitsForUpdates: bool, // changes to who sees the channel wait until all members updated
  editableMask: u32, // permission bits that the user may change
  shareEnabled: bool, // the permission to share is offered
  soundboardEnabled: bool, // the permission to use the soundboard is offered
})
export type ChannelOverwritesView = Value<typeof ChannelOverwritesView>

export const MemberNameView = record('MemberNameView', {
  id: text, // the person's id
  name: text, // the person's name
  unused3: text,
})
export type MemberNameView = Value<typeof MemberNameView>

export const EffectivePermsView = record('EffectivePermsView', {
  ownerName: text, // the member's name for the "owns the community" line
  bits: u32, // mask of granted permissions
  isOwner: bool, // the member owns the community and can do everything
})
export type EffectivePermsView = Value<typeof EffectivePermsView>

export const bans = asyncOperation(15, { communityId: text }, list(BanView))
export const channelOverwrites = asyncOperation(37, { communityId: text, channelId: text }, ChannelOverwritesView)
export const channelPerms = syncOperation(38, { isVoice: bool }, list(ChannelPermView))
export const effectivePerms = asyncOperation(
  83,
  { communityId: text, channelId: text, userId: text },
  EffectivePermsView,
)
export const memberNames = asyncOperation(168, { communityId: text }, list(MemberNameView))
export const memberTimeout = asyncOperation(169, { communityId: text, userId: text }, optional(TimeoutInfo))
export const moderation = asyncOperation(175, { communityId: text }, ModerationView)
export const moderationLog = asyncOperation(176, { communityId: text, offset: u32, pageSize: u32 }, ModLogPage)
export const saveRole = asyncOperation(
  244,
  { communityId: text, roleId: optional(u32), name: text, perms: PermsView, color: optional(u32) },
  u32,
)
export const setChannelOverwrite = asyncOperation(
  265,
  { communityId: text, channelId: text, kind: text, targetId: text, allow: u32, deny: u32 },
  nothing,
)
export const setMemberRole = asyncOperation(276, { communityId: text, userId: text, roleId: u32, given: bool }, nothing)
export const setTimeout = asyncOperation(290, { communityId: text, userId: text, seconds: u32, reason: text }, nothing)
export const timeoutChoices = syncOperation(360, {}, list(u32))
export const unban = asyncOperation(367, { communityId: text, userId: text }, nothing)
