/** Communities and conversations, their channels, members, roles and permissions. */
import { bool, list, optional, record, text, u32, u64, type Value } from '../wire'

export const CategoryView = record('CategoryView', {
  categoryId: u32, // own id of the category
  name: text, // name
})
export type CategoryView = Value<typeof CategoryView>

export const ChannelView = record('ChannelView', {
  channelId: text, // own id of the channel
  name: text, // name without "#"
  encrypted: bool, // end-to-end encrypted; false: open, the server can read it
  isPrivate: bool, // only some roles see it
  canView: bool, // the user sees the channel; others are never listed
  hasKeys: bool, // this device can read the encrypted channel; false: access is pending
  slowModeSeconds: u32, // seconds between messages in slow mode; 0: off
  slowModeApplies: bool, // slow mode applies to the user
  canManage: bool, // the user may manage the channel
  unreadCount: u32, // number of unread messages
  mentionCount: u32, // number of unread mentions; above 0 replaces the unread count on the badge
  isVoice: bool, // voice channel
  topic: text, // topic; may be empty
  categoryId: optional(u32), // its category; absent: none
  pinCount: u32, // number of pinned messages
  canSend: bool, // the user may send messages
  canReact: bool, // the user may react
  canAttach: bool, // the user may attach files, pictures, GIFs, stickers and voice messages
  canConnect: bool, // the user may join the voice channel
  canSpeak: bool, // the user may speak there; false: listen only
  isAfk: bool, // the community's away channel
  unused22: bool,
  serverCanRead: bool, // a bot on the server reads the encrypted channel
  kind: text, // "text", "forum" or "announcement"; means nothing for voice channels
})
export type ChannelView = Value<typeof ChannelView>

export const DeclinedView = record('DeclinedView', {
  id: text, // the person's id
  name: text, // the person's name
  reason: text, // "no_dms", "busy" or another word for no answer
})
export type DeclinedView = Value<typeof DeclinedView>

export const CommunityView = record('CommunityView', {
  communityId: text, // own id of the community or conversation
  name: text, // display name
  initials: text, // short text on its rail tile when it has no picture
  serverAddress: text, // address of the server that holds it
  memberCount: u32, // number of members
  canManage: bool, // the user may manage the community, its channels and its categories
  channels: list(ChannelView), // its channels in display order
  kind: text, // "community", "direct" or "group"
  userIds: list(text), // people of a conversation, the other person first
  pendingNames: list(text), // people who have not accepted the conversation yet
  declined: list(DeclinedView), // people who declined the conversation
  isOwner: bool, // the user owns it
  unreadCount: u32, // number of unread messages
  mentionCount: u32, // number of unread mentions; above 0 replaces the unread count on the badge
  categories: list(CategoryView), // its categories in display order
  unused16: bool,
  canReadLog: bool, // the user may read the moderation log
  idleMinutes: u32, // idle minutes before the move to the away channel; 0: never
  timeoutUntil: u64, // end of the user's own timeout, milliseconds since 1970; 0: none
})
export type CommunityView = Value<typeof CommunityView>

export const MemberView = record('MemberView', {
  userId: text, // the person's id
  name: text, // display name
  unused3: text,
  unused4: text,
  unused5: bool,
  rankLabel: text, // "Owner", the label of another rank, or empty
  roleIds: list(u32), // ids of the member's roles
  rankHidden: bool, // the rank label is not shown under the name
  isSelf: bool, // the member is the user
  nameColor: optional(u32), // colour of the name, 0xRRGGBB; absent: default
  canKick: bool, // the user may kick the member
  canBan: bool, // the user may ban the member
  canEditRoles: bool, // the user may change the member's roles
  canMakeOwner: bool, // the user may hand the ownership to the member
  botKind: text, // empty for a person, "webhook" or another word for a bot
  canTimeout: bool, // the user may time the member out and end the timeout
  timeoutUntil: u64, // end of the member's timeout, milliseconds since 1970
  canMove: bool, // the user may move or disconnect the member in voice
  canMute: bool, // the user may mute the member for everyone
  canDeafen: bool, // the user may deafen the member for everyone
  serverMuted: bool, // muted by a moderator
  serverDeafened: bool, // deafened by a moderator
})
export type MemberView = Value<typeof MemberView>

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
  roleId: u32, // own id of the role; 0 is "everyone"
  name: text, // name
  unused3: u32,
  perms: PermsView, // the role's permissions
  color: optional(u32), // colour 0xRRGGBB; absent: none
  editable: bool, // the user may edit the role
  canGive: bool, // the user may give the role to members and take it back
})
export type RoleView = Value<typeof RoleView>

export const ModerationView = record('ModerationView', {
  isOwner: bool, // the user owns it: may move it and grant bot management
  perms: PermsView, // the user's own permissions in the community
  roles: list(RoleView), // the community's roles, highest first
})
export type ModerationView = Value<typeof ModerationView>
