/** Making and changing communities, channels, categories, members and conversations. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, type Value } from '../wire'

export const ConversationView = record('ConversationView', {
  conversationId: text, // own id of the conversation, opened like a community
  unused2: text,
})
export type ConversationView = Value<typeof ConversationView>

export const closeConversation = asyncOperation(48, { conversationId: text }, nothing)
export const createCategory = asyncOperation(57, { communityId: text, name: text }, u32)
export const createChannel = asyncOperation(
  58,
  { communityId: text, name: text, encrypted: bool, isPrivate: bool, roleIds: list(u32) },
  text,
)
export const createCommunity = asyncOperation(59, { name: text }, text)
export const createVoiceChannel = asyncOperation(
  62,
  { communityId: text, name: text, isPrivate: bool, roleIds: list(u32) },
  text,
)
export const deleteCategory = asyncOperation(67, { communityId: text, categoryId: u32 }, nothing)
export const deleteCommunity = asyncOperation(68, { communityId: text }, nothing)
export const endTimeout = asyncOperation(87, { communityId: text, userId: text }, nothing)
export const leaveCommunity = asyncOperation(148, { communityId: text }, nothing)
export const messageMember = asyncOperation(173, { communityId: text, userId: text }, ConversationView)
export const messagePeer = asyncOperation(174, { userId: text }, ConversationView)
export const moveCategory = asyncOperation(179, { communityId: text, categoryId: u32, position: u32 }, nothing)
export const moveChannel = asyncOperation(
  180,
  { communityId: text, channelId: text, categoryId: optional(u32), position: u32 },
  nothing,
)
export const moveCommunity = asyncOperation(181, { communityId: text, serverAddress: text }, nothing)
export const removeMember = asyncOperation(227, { communityId: text, userId: text, banned: bool }, nothing)
export const renameCategory = asyncOperation(228, { communityId: text, categoryId: u32, name: text }, nothing)
export const setBlocked = asyncOperation(261, { userId: text, blocked: bool }, nothing)
export const setChannelKind = asyncOperation(264, { communityId: text, channelId: text, kind: text }, nothing)
export const setCommunityIcon = asyncOperation(267, { communityId: text, picture: optional(bytes) }, nothing)
export const setSlowMode = asyncOperation(285, { communityId: text, channelId: text, slowModeSeconds: u32 }, nothing)
export const startConversation = asyncOperation(302, { addresses: list(text), name: text }, ConversationView)
export const transferOwnership = asyncOperation(361, { communityId: text, userId: text }, nothing)
