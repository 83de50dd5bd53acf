/** Writing messages: the outbox, edits, reactions, votes, typing, previews of links. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, type Value } from '../wire'
import { FileView, VoiceMessageView } from './lines'

export const GifItemView = record('GifItemView', {
  id: text, // own id of the GIF
  title: text, // title, shown as tooltip
  address: text, // address of the GIF itself
  preview: text, // address of the small preview
  width: u32, // width in pixels
  height: u32, // height in pixels
})
export type GifItemView = Value<typeof GifItemView>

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
})
export type QueuedView = Value<typeof QueuedView>

export const NewFileView = record('NewFileView', {
  name: text, // file name, never empty
  type: text, // file type as the chooser reports it; may be empty
  bytes: bytes, // the file's content
})
export type NewFileView = Value<typeof NewFileView>

export const LinkPreviewView = record('LinkPreviewView', {
  address: text, // the link's address
  title: text, // the page's title
  description: text, // the page's description
  siteName: text, // the site's name
  picture: bytes, // the preview picture; empty: none
  pictureWidth: u32, // width of the picture in pixels
  pictureHeight: u32, // height of the picture in pixels
})
export type LinkPreviewView = Value<typeof LinkPreviewView>

export const deleteMessage = asyncOperation(70, { communityId: text, channelId: text, messageId: text }, nothing)
export const discardQueued = asyncOperation(72, { localId: text }, nothing)
export const editMessage = asyncOperation(
  82,
  { communityId: text, channelId: text, messageId: text, text: text },
  nothing,
)
export const outbox = asyncOperation(191, {}, list(QueuedView))
export const pinMessage = asyncOperation(
  205,
  { communityId: text, channelId: text, messageId: text, pinned: bool },
  nothing,
)
export const postText = asyncOperation(209, { communityId: text, channelId: text, callId: text, text: text }, nothing)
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
    fallbackText: text,
  },
  text,
)
export const queueVoiceNote = asyncOperation(
  218,
  {
    communityId: text,
    channelId: text,
    audio: bytes,
    durationMs: u32,
    levels: bytes,
    replyMessageId: optional(text),
    text: text,
    fileName: text,
  },
  text,
)
export const react = asyncOperation(
  219,
  { communityId: text, channelId: text, messageId: text, emoji: text, added: bool },
  nothing,
)
export const sendGif = asyncOperation(
  248,
  { communityId: text, channelId: text, gif: GifItemView, text: text, threadId: optional(text) },
  nothing,
)
export const sendImage = asyncOperation(
  249,
  { communityId: text, channelId: text, picture: bytes, text: text, threadId: optional(text) },
  nothing,
)
export const sendPoll = asyncOperation(
  250,
  { communityId: text, channelId: text, question: text, options: list(text), multiple: bool },
  nothing,
)
export const sendQueued = asyncOperation(251, { localId: text }, nothing)
export const sendReply = asyncOperation(
  252,
  { communityId: text, channelId: text, threadId: text, text: text },
  nothing,
)
export const sendSticker = asyncOperation(
  253,
  { communityId: text, channelId: text, stickerId: text, text: text },
  nothing,
)
export const sendTyping = asyncOperation(254, { communityId: text, channelId: text }, nothing)
export const vote = asyncOperation(
  406,
  { communityId: text, channelId: text, messageId: text, chosenIndexes: bytes },
  nothing,
)
