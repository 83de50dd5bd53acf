/** Messages as they are shown, with everything they can hold. */
import { bool, bytes, list, optional, record, text, u32, u64, type Value } from '../wire'

export const ButtonView = record('ButtonView', {
  id: text, // own id of the button
  label: text, // the button's text
})
export type ButtonView = Value<typeof ButtonView>

export const FileView = record('FileView', {
  name: text, // file name
  size: u64, // size in bytes
  unused3: text,
  kind: text, // "image", "video", "audio", "pdf", "text", "archive" or another word
  unused5: bool,
  durationMs: optional(u32), // play length in milliseconds; absent: unknown
})
export type FileView = Value<typeof FileView>

export const GifView = record('GifView', {
  address: text, // address of the GIF
  width: u32, // width in pixels
  height: u32, // height in pixels
  title: text, // title, shown as tooltip
})
export type GifView = Value<typeof GifView>

export const ImageView = record('ImageView', {
  width: u32, // width in pixels
  height: u32, // height in pixels
  unused3: u32,
})
export type ImageView = Value<typeof ImageView>

export const LinkCardView = record('LinkCardView', {
  address: text, // the link's address
  title: text, // the page's title
  description: text, // the page's description
  siteName: text, // the site's name
  pictureWidth: u32, // width of the picture in pixels; 0: no picture
  pictureHeight: u32, // height of the picture in pixels
})
export type LinkCardView = Value<typeof LinkCardView>

export const MentionView = record('MentionView', {
  userId: text, // the mentioned person's id, as in the text's mention token
  name: text, // name shown for it
})
export type MentionView = Value<typeof MentionView>

export const PollOptionView = record('PollOptionView', {
  text: text, // the option's text
  voteCount: u32, // votes for the option
  chosen: bool, // the user chose it
})
export type PollOptionView = Value<typeof PollOptionView>

export const PollView = record('PollView', {
  question: text, // the question
  multiple: bool, // more than one option may be chosen
  options: list(PollOptionView), // the options; votes name them by index
  voteCount: u32, // number of votes shown under the poll
})
export type PollView = Value<typeof PollView>

export const ReactionView = record('ReactionView', {
  emoji: text, // emoji text or ":name:" of a community emoji
  count: u32, // number of people who reacted with it
  mine: bool, // the user reacted with it
  personNames: list(text), // names of the people who reacted
})
export type ReactionView = Value<typeof ReactionView>

export const ReplyView = record('ReplyView', {
  messageId: text, // id of the message replied to
  authorId: text, // its author's id; may be empty
  authorName: text, // its author's name
  authorColor: optional(u32), // colour of its author's name, 0xRRGGBB; absent: derived from authorId
  text: text, // its text with markup; the quote shows the first line
  kind: text, // "text", "deleted", "missing", "picture", "gif", "poll", "voice", "file" or "sticker"
})
export type ReplyView = Value<typeof ReplyView>

export const StickerView = record('StickerView', {
  id: text, // the sticker's item id
  name: text, // the sticker's name
})
export type StickerView = Value<typeof StickerView>

export const VoiceMessageView = record('VoiceMessageView', {
  durationMs: u32, // length in milliseconds
  levels: bytes, // waveform, one level of 0 to 255 per bar
})
export type VoiceMessageView = Value<typeof VoiceMessageView>

export const LineView = record('LineView', {
  unused1: u64,
  authorId: text, // the author's id
  authorName: text, // the author's name; may be empty for a copied announcement
  authorColor: optional(u32), // colour of the author's name, 0xRRGGBB; absent: derived from authorId
  text: text, // message text with markup; may be empty
  unused6: bool,
  mine: bool, // the user wrote the message
  mentionsMe: bool, // the message mentions the user: its row is tinted
  mentions: list(MentionView), // people mentioned in the text
  mentionsEveryone: bool, // an @everyone in the text counts and is highlighted
  id: text, // the message's id; for own queued messages equal to the local id
  sentAt: u64, // time of sending, milliseconds since 1970
  image: optional(ImageView), // attached picture
  files: list(FileView), // attached files
  poll: optional(PollView), // poll
  gif: optional(GifView), // GIF
  replyCount: u32, // number of replies in the message's thread
  unused18: u64,
  edited: bool, // the message was edited
  editedAt: u64, // time of the last edit, milliseconds since 1970; 0: unknown
  withdrawn: bool, // the message was deleted: a notice replaces its content
  canEdit: bool, // the user may edit it
  canDelete: bool, // the user may delete it
  reactions: list(ReactionView), // reactions
  reply: optional(ReplyView), // the message it replies to
  linkCard: optional(LinkCardView), // preview card of a link in the text
  pinned: bool, // the message is pinned
  canPin: bool, // the user may pin and unpin it
  hidden: bool, // the community's filter hides the content: a notice is shown
  missedCall: bool, // the line tells of a missed call
  voice: optional(VoiceMessageView), // voice message
  botKind: text, // empty for a person, "webhook" or another word for a bot
  buttons: list(ButtonView), // buttons that a bot attached
  fromFollowedChannel: bool, // copied from a followed announcement channel; the author may be unresolved
  unused35: text,
  tagIds: list(u32), // ids of a forum post's tags; not read
  sticker: optional(StickerView), // community sticker
})
export type LineView = Value<typeof LineView>
