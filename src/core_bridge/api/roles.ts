/** Roles, their permissions, and the overwrites of them in single channels. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, unused, type Value } from '../wire'

export const PermsView = record('PermsView', {
  send: bool, // may send messages
  invite: bool, // may invite people
  kick: bool, // may kick members
  ban: bool, // may ban members
  manageRoles: bool, // may manage roles
  manageChannels: bool, // may manage channels and the community's name
  manageMessages: bool, // may manage messages of others
  mentionEveryone: bool, // may mention @everyone
  manageBots: bool, // may manage bots and webhooks
  manageEvents: bool, // may manage events
  manageEmoji: bool, // may manage emoji, stickers and sounds
  moveMembers: bool, // may move and disconnect members in voice
  muteMembers: bool, // may mute members for everyone
  deafenMembers: bool, // may deafen members for everyone
})
export type PermsView = Value<typeof PermsView>

export const RoleView = record('RoleView', {
  roleId: u32, // 0 is "everyone"
  name: text,
  unused3: unused(u32),
  perms: PermsView, // the role's permissions
  color: optional(u32), // colour 0xRRGGBB; absent: none
  editable: bool, // the user may edit the role
  canGive: bool, // the user may give the role to the member asked about, and take it back
  reliedOn: PermsView, // permissions that the user has only through this role, and therefore can't take from it
})
export type RoleView = Value<typeof RoleView>

export const ModerationView = record('ModerationView', {
  isOwner: bool, // the user owns it: may move it and grant bot management
  perms: PermsView, // the user's own permissions in the community
  roles: list(RoleView), // the community's roles, highest first
})
export type ModerationView = Value<typeof ModerationView>

export const ChannelPermView = record('ChannelPermView', {
  name: text, // permission key, such as "view", "send" or "connect"
  bit: u32, // its bit in the permission masks
})
export type ChannelPermView = Value<typeof ChannelPermView>

/** Whose permissions an overwrite changes in a channel. */
export const OverwriteKind = oneOf('role', 'member')
export type OverwriteKind = Value<typeof OverwriteKind>

export const OverwriteView = record('OverwriteView', {
  kind: OverwriteKind,
  targetId: text, // id of the role or member
  name: text, // name of the role or member
  color: optional(u32), // the role's colour 0xRRGGBB; absent: none
  allow: u32, // mask of allowed permissions
  deny: u32, // mask of denied permissions
  editable: bool, // the user may change this overwrite
  reliedOn: u32, // permission bits that the user would lose too, and therefore can't deny here
})
export type OverwriteView = Value<typeof OverwriteView>

export const ChannelOverwritesView = record('ChannelOverwritesView', {
  overwrites: list(OverwriteView), // the channel's saved overwrites
  otherRoles: list(OverwriteView), // roles without an overwrite, offered for a new one
  otherMembers: list(OverwriteView), // members without an overwrite, offered for a new one
  waitsForUpdates: bool, // changes to who sees the channel wait until all members have a newer version of the application
  editableMask: u32, // permission bits that the user may change
  shareEnabled: bool, // the permission to share is offered
  soundboardEnabled: bool, // the permission to use the soundboard is offered
})
export type ChannelOverwritesView = Value<typeof ChannelOverwritesView>

export const EffectivePermsView = record('EffectivePermsView', {
  ownerName: text, // the member's name, shown if `isOwner`
  bits: u32, // mask of granted permissions
  isOwner: bool, // the member owns the community and can do everything
})
export type EffectivePermsView = Value<typeof EffectivePermsView>

export const channelOverwrites = asyncOperation(37, { communityId: text, channelId: text }, ChannelOverwritesView)
export const channelPerms = syncOperation(38, { isVoice: bool }, list(ChannelPermView))
export const effectivePerms = asyncOperation(
  83,
  { communityId: text, channelId: text, userId: text },
  EffectivePermsView,
)
/** `userId` is the member whom `canGive` is about. */
export const moderation = asyncOperation(175, { communityId: text, userId: optional(text) }, ModerationView)
/** Without `roleId` it creates a role. Returns the role's id. */
export const saveRole = asyncOperation(
  244,
  { communityId: text, roleId: optional(u32), name: text, perms: PermsView, color: optional(u32) },
  u32,
)
export const setChannelOverwrite = asyncOperation(
  265,
  { communityId: text, channelId: text, kind: OverwriteKind, targetId: text, allow: u32, deny: u32 },
  nothing,
)
export const setMemberRole = asyncOperation(276, { communityId: text, userId: text, roleId: u32, given: bool }, nothing)
