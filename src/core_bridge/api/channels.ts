/** Channels, and the categories that group them. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, unused, type Value } from '../wire'

export const CategoryView = record('CategoryView', {
  categoryId: u32,
  name: text,
})
export type CategoryView = Value<typeof CategoryView>

export const ChannelKind = oneOf('text', 'forum', 'announcement')
export type ChannelKind = Value<typeof ChannelKind>

export const ChannelView = record('ChannelView', {
  channelId: text,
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
  isVoice: bool,
  topic: text, // topic; may be empty
  categoryId: optional(u32), // its category; absent: none
  pinCount: u32, // number of pinned messages
  canSend: bool, // the user may send messages
  canReact: bool, // the user may react
  canAttach: bool, // the user may attach files, pictures, GIFs, stickers and voice messages
  canConnect: bool, // the user may join the voice channel
  canSpeak: bool, // the user may speak there; false: listen only
  isAfk: bool, // the community's AFK channel
  unused22: unused(bool),
  serverCanRead: bool, // a bot on the server reads the encrypted channel
  kind: ChannelKind, // means nothing for voice channels
  callingThread: text, // id of the thread with the oldest unread mention or reply; empty: none
  canMentionEveryone: bool, // the user may mention @everyone
})
export type ChannelView = Value<typeof ChannelView>

export const createCategory = asyncOperation(57, { communityId: text, name: text }, u32)
export const createChannel = asyncOperation(
  58,
  { communityId: text, name: text, encrypted: bool, isPrivate: bool, roleIds: list(u32) },
  text,
)
export const createVoiceChannel = asyncOperation(
  62,
  { communityId: text, name: text, isPrivate: bool, roleIds: list(u32) },
  text,
)
export const deleteCategory = asyncOperation(67, { communityId: text, categoryId: u32 }, nothing)
export const maxCategoryName = syncOperation(156, {}, u32)
export const maxTopic = syncOperation(164, {}, u32)
export const moveCategory = asyncOperation(179, { communityId: text, categoryId: u32, position: u32 }, nothing)
export const moveChannel = asyncOperation(
  180,
  { communityId: text, channelId: text, categoryId: optional(u32), position: u32 },
  nothing,
)
export const renameCategory = asyncOperation(228, { communityId: text, categoryId: u32, name: text }, nothing)
export const renameChannel = asyncOperation(229, { communityId: text, channelId: text, name: text }, nothing)
export const setChannelKind = asyncOperation(264, { communityId: text, channelId: text, kind: ChannelKind }, nothing)
export const setChannelTopic = asyncOperation(266, { communityId: text, channelId: text, topic: text }, nothing)
export const setSlowMode = asyncOperation(285, { communityId: text, channelId: text, slowModeSeconds: u32 }, nothing)
