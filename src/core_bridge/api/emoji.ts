/** Emoji, stickers and sounds of a community, its place in the directory, the inbox and pins. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { LineView } from './lines'

export const EmojiItemView = record('EmojiItemView', {
  id: text, // own id of the item
  kind: text, // "emoji", "sticker" or "sound"
  name: text, // name, written between colons in messages
  animated: bool, // the picture is animated
})
export type EmojiItemView = Value<typeof EmojiItemView>

export const CommunityEmojiView = record('CommunityEmojiView', {
  items: list(EmojiItemView), // all emoji, stickers and sounds
  canManage: bool, // the user may add, rename and delete items
  available: bool, // the community's server offers the feature
  used: list(u32), // items in use: emoji, animated emoji, stickers, sounds
  limits: list(u32), // limits in the same order
})
export type CommunityEmojiView = Value<typeof CommunityEmojiView>

export const ListingView = record('ListingView', {
  node: text, // address of the server that holds the community
  id: text, // own id of the listing
  name: text, // the community's name
  description: text, // description; may be empty
  tags: list(text), // tags without "#"
  language: text, // language code; may be empty
  members: u32, // number of members
  joinAddress: text, // address given to the join operation
  shortLink: optional(text), // the community's short join link; absent: none
  vanity: optional(text), // chosen name in the short link; absent: none
  joined: bool, // the user is a member already
})
export type ListingView = Value<typeof ListingView>

export const InboxItemView = record('InboxItemView', {
  communityId: text, // community or conversation of the message
  channelId: text, // channel of the message
  place: text, // name of the community or conversation
  channelName: text, // the channel's name
  direct: bool, // it comes from a direct conversation
  messageId: text, // the message
  authorId: text, // the author's id
  authorName: text, // the author's name
  text: text, // message text with markup
  at: u64, // time of the message, milliseconds since 1970
  kind: text, // "reply" or another word for a mention
})
export type InboxItemView = Value<typeof InboxItemView>

export const PinView = record('PinView', {
  messageId: text, // the pinned message
  pinnedBy: text, // name of who pinned it
  pinnedAt: u64, // time of pinning, milliseconds since 1970
  line: optional(LineView), // the message itself; absent: no longer available
})
export type PinView = Value<typeof PinView>

export const addCommunityEmoji = asyncOperation(3, { communityId: text, kind: text, name: text, bytes: bytes }, text)
export const communityEmojis = asyncOperation(52, { communityId: text }, CommunityEmojiView)
export const discover = asyncOperation(
  73,
  { query: text, tag: text, language: text, tags: list(text) },
  list(ListingView),
)
export const discoveryAvailable = asyncOperation(74, { communityId: text }, bool)
export const emojiNameFromFile = syncOperation(84, { fileName: text }, text)
export const emojiNameOk = syncOperation(85, { name: text }, bool)
export const emojiPicture = asyncOperation(86, { communityId: text, itemId: text, still: bool }, bytes)
export const maxEmojiName = syncOperation(157, {}, u32)
export const mentions = asyncOperation(172, { limit: u32 }, list(InboxItemView))
export const myListing = asyncOperation(182, { communityId: text }, optional(ListingView))
export const pinnedMessages = asyncOperation(206, { communityId: text, channelId: text }, list(PinView))
export const removeCommunityEmoji = asyncOperation(225, { communityId: text, itemId: text }, nothing)
export const renameCommunityEmoji = asyncOperation(230, { communityId: text, itemId: text, name: text }, nothing)
export const reportListing = asyncOperation(232, { serverAddress: text, listingId: text, reason: text }, nothing)
export const setListing = asyncOperation(
  274,
  { communityId: text, listed: bool, name: text, description: text, tags: list(text), language: text },
  nothing,
)
export const setShortLink = asyncOperation(284, { communityId: text, vanity: optional(text) }, optional(text))
export const soundboardPreview = asyncOperation(297, { communityId: text, soundId: text }, nothing)
