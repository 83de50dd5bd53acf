/** Files, pictures and GIFs, limits, search and storage. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { GifItemView, LinkPreviewView } from './sending'

export const GifPage = record('GifPage', {
  items: list(GifItemView), // the GIFs found
  more: bool, // a further page exists; not read
})
export type GifPage = Value<typeof GifPage>

export const SearchHitView = record('SearchHitView', {
  channelId: text, // channel of the message
  channelName: text, // the channel's name
  authorName: text, // the author's name
  text: text, // message text
  sentAt: u64, // time of sending, milliseconds since 1970
  unused6: text,
  threadId: text, // root message of the thread it lies in; empty: none
})
export type SearchHitView = Value<typeof SearchHitView>

export const CommunityStorageView = record('CommunityStorageView', {
  usedBytes: u64, // bytes in use
  limitBytes: u64, // bytes allowed
  oldestFirst: bool, // when full, the oldest files are deleted to make room
  keepDays: u32, // days that files are kept; 0: for ever
  canEdit: bool, // the user may change these settings
})
export type CommunityStorageView = Value<typeof CommunityStorageView>

export const clipboardFiles = asyncOperation(46, {}, list(text))
export const clipboardImage = asyncOperation(47, {}, optional(bytes))
export const communityStorage = asyncOperation(54, { communityId: text }, optional(CommunityStorageView))
export const fileKind = syncOperation(94, { fileName: text }, text)
export const findLink = syncOperation(96, { text: text }, optional(text))
export const gifBytes = asyncOperation(131, { address: text }, bytes)
export const gifSearch = asyncOperation(132, { stickers: bool, query: text, page: u32 }, GifPage)
export const lineImage = asyncOperation(149, { communityId: text, channelId: text, messageId: text }, bytes)
export const linkPicture = asyncOperation(153, { communityId: text, channelId: text, messageId: text }, bytes)
export const linkPreview = asyncOperation(154, { address: text }, optional(LinkPreviewView))
export const maxFileBytes = syncOperation(158, {}, u32)
export const maxFiles = syncOperation(159, {}, u32)
export const maxMessageLength = syncOperation(162, {}, u32)
export const openFile = asyncOperation(
  189,
  { communityId: text, channelId: text, messageId: text, fileIndex: u32 },
  nothing,
)
export const saveFile = asyncOperation(
  243,
  { communityId: text, channelId: text, messageId: text, fileIndex: u32, directory: text },
  text,
)
export const searchMessages = asyncOperation(246, { communityId: text, query: text }, list(SearchHitView))
export const setCommunityStorage = asyncOperation(268, { communityId: text, oldestFirst: bool, keepDays: u32 }, nothing)
