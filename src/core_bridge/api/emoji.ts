/** A community's own emoji, stickers and sounds. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, oneOf, record, text, u32, type Value } from '../wire'

export const EmojiKind = oneOf('emoji', 'sticker', 'sound')
export type EmojiKind = Value<typeof EmojiKind>

export const EmojiItemView = record('EmojiItemView', {
  id: text,
  kind: EmojiKind,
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

export const StickerView = record('StickerView', {
  id: text, // the sticker's item id
  name: text,
})
export type StickerView = Value<typeof StickerView>

export const addCommunityEmoji = asyncOperation(
  3,
  { communityId: text, kind: EmojiKind, name: text, bytes: bytes },
  text,
)
export const communityEmojis = asyncOperation(52, { communityId: text }, CommunityEmojiView)
export const emojiNameFromFile = syncOperation(84, { fileName: text }, text)
export const emojiNameOk = syncOperation(85, { name: text }, bool)
export const emojiPicture = asyncOperation(86, { communityId: text, itemId: text, still: bool }, bytes)
export const maxEmojiName = syncOperation(157, {}, u32)
export const removeCommunityEmoji = asyncOperation(225, { communityId: text, itemId: text }, nothing)
export const renameCommunityEmoji = asyncOperation(230, { communityId: text, itemId: text, name: text }, nothing)
export const sendSticker = asyncOperation(
  253,
  { communityId: text, channelId: text, stickerId: text, text: text },
  nothing,
)
