/** Messages as they are shown, and everything to write them: the outbox, edits, replies, reactions, typing. */

import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'
import { ButtonView } from './bots'
import { StickerView } from './emoji'
import { FileView, ImageView, NewFileView } from './files'
import { GifItemView, GifView } from './gifs'
import { LinkCardView, LinkPreviewView } from './links'
import { MemberKind } from './members'
import { PollView } from './polls'
import { VoiceMessageView } from './voice_notes'

export const MentionView = record('MentionView', {
  userId: text, // the mentioned person's id, as in the text's mention token
  name: text,
})
export type MentionView = Value<typeof MentionView>

export const ReactionView = record('ReactionView', {
  emoji: text, // emoji text or ":name:" of a community emoji
  count: u32, // number of people who reacted with it
  mine: bool, // the user reacted with it
  personNames: list(text), // names of the people who reacted
  personIds: list(text), // their ids, in the same order
})
export type ReactionView = Value<typeof ReactionView>

export const ReplyView = record('ReplyView', {
  messageId: text, // id of the message replied to
  authorId: text, // its author's id; may be empty
  authorName: text,
  authorColor: optional(u32), // colour of its author's name, 0xRRGGBB; absent: derived from authorId
  text: text, // its text with markup; the quote shows the first line
  kind: oneOf('text', 'deleted', 'missing', 'picture', 'gif', 'poll', 'voice', 'file', 'sticker'), // what it shows
})
export type ReplyView = Value<typeof ReplyView>

export const LineView = record('LineView', {
  unused1: unused(u64),
  authorId: text,
  authorName: text, // the author's name; may be empty for a copied announcement
  authorColor: optional(u32), // colour of the author's name, 0xRRGGBB; absent: derived from authorId
  text: text, // message text with markup; may be empty
  unreadable: bool, // this device can't decrypt the message, so it has no content
  mine: bool, // the user wrote the message
  mentionsMe: bool, // the message mentions the user: its row is tinted
  mentions: list(MentionView), // people mentioned in the text
  mentionsEveryone: bool, // an @everyone in the text counts and is highlighted
  id: text, // the message's id; for own queued messages equal to the local id
  sentAt: u64, // time of sending, milliseconds since 1970
  image: optional(ImageView), // attached picture
  files: list(FileView), // attached files
  poll: optional(PollView),
  gif: optional(GifView),
  replyCount: u32, // number of replies in the message's thread
  unused18: unused(u64),
  edited: bool, // the message was edited
  editedAt: u64, // time of the last edit, milliseconds since 1970; 0: unknown
  withdrawn: bool, // the message was deleted: a notice replaces its content
  canEdit: bool, // the user may edit it
  canDelete: bool, // the user may delete it
  reactions: list(ReactionView),
  reply: optional(ReplyView), // the message it replies to, shown above it as a quote
  linkCard: optional(LinkCardView), // preview card of a link in the text
  pinned: bool, // the message is pinned
  canPin: bool, // the user may pin and unpin it
  hidden: bool, // the community's filter hides the content: a notice is shown
  missedCall: bool, // the line is a notice of a missed call
  voice: optional(VoiceMessageView), // voice message
  botKind: MemberKind,
  buttons: list(ButtonView), // buttons that a bot attached
  fromFollowedChannel: bool, // copied from a followed announcement channel; the author may be unresolved
  newcomers: text, // names of the people who joined after it was written and before it was sent, and so can read it
  tagIds: list(u32), // ids of a forum post's tags; no screen uses them
  sticker: optional(StickerView), // community sticker
  authorIsGone: bool, // the author isn't a member of the community: the name is marked
})
export type LineView = Value<typeof LineView>

export const QueuedView = record('QueuedView', {
  localId: text, // id under which the message waits in the queue
  communityId: text, // community of the message
  channelId: text, // channel of the message
  text: text, // the text as queued
  picture: optional(bytes), // attached picture
  gif: optional(GifItemView), // attached GIF
  files: list(FileView), // attached files
  replyAuthorName: optional(text), // author of the message it replies to; absent: no reply
  voice: optional(VoiceMessageView), // voice message
  error: optional(text), // error text of the last failed attempt
  failed: bool, // sending was given up; false: still waiting
  queuedAt: u64, // when it was written, milliseconds since 1970
})
export type QueuedView = Value<typeof QueuedView>

/** The attachments of a text that the user hasn't sent yet. */
export const DraftView = record('DraftView', {
  replyTo: optional(LineView), // message it answers
  pictures: list(bytes), // attached pictures
  gif: optional(GifItemView), // attached GIF
  files: list(NewFileView), // attached files
})
export type DraftView = Value<typeof DraftView>

export const deleteMessage = asyncOperation(70, { communityId: text, channelId: text, messageId: text }, nothing)
export const discardQueued = asyncOperation(72, { localId: text }, nothing)
export const editMessage = asyncOperation(
  82,
  { communityId: text, channelId: text, messageId: text, text: text },
  nothing,
)
/** Sends all queued messages, and returns how many were delivered. */
export const flushOutbox = asyncOperation(99, {}, u32)
/** `key` is that of the setting in which the screen stores the draft's text. */
export const keepDraft = asyncOperation(420, { key: text, draft: DraftView }, nothing)
export const keptDraft = asyncOperation(421, { key: text }, DraftView)
export const maxMessageLength = syncOperation(162, {}, u32)
export const outbox = asyncOperation(191, {}, list(QueuedView))
/** Returns the queued message's `localId`. */
export const queueMessage = asyncOperation(
  217,
  {
    communityId: text,
    channelId: text,
    text: text,
    picture: optional(bytes),
    gif: optional(GifItemView),
    replyMessageId: optional(text),
    linkPreview: optional(LinkPreviewView),
    files: list(NewFileView),
    fallbackText: text, // for versions that can't show the attachment; this core doesn't use it
  },
  text,
)
export const react = asyncOperation(
  219,
  { communityId: text, channelId: text, messageId: text, emoji: text, added: bool },
  nothing,
)
export const sendQueued = asyncOperation(251, { localId: text }, nothing)
/** Writes into a message's thread. */
export const sendReply = asyncOperation(
  252,
  { communityId: text, channelId: text, threadId: text, text: text },
  nothing,
)
export const sendTyping = asyncOperation(254, { communityId: text, channelId: text }, nothing)
export const typingNames = syncOperation(366, { communityId: text, channelId: text }, list(text))
