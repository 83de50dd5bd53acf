/** Files and pictures in messages. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'

/** Decides how a file is shown. */
export const FileKind = oneOf('file', 'image', 'video', 'audio', 'pdf', 'text', 'archive')
export type FileKind = Value<typeof FileKind>

export const FileView = record('FileView', {
  name: text,
  size: u64, // size in bytes
  unused3: unused(text),
  kind: FileKind,
  unused5: unused(bool),
  durationMs: optional(u32), // play length in milliseconds; absent: unknown
})
export type FileView = Value<typeof FileView>

export const ImageView = record('ImageView', {
  width: u32, // width in pixels
  height: u32, // height in pixels
  unused3: unused(u32),
})
export type ImageView = Value<typeof ImageView>

export const NewFileView = record('NewFileView', {
  name: text, // file name, never empty
  type: text, // file type as the chooser reports it; may be empty
  bytes: bytes, // the file's content
})
export type NewFileView = Value<typeof NewFileView>

export const clipboardFiles = asyncOperation(46, {}, list(text))
export const clipboardImage = asyncOperation(47, {}, optional(bytes))
export const fileKind = syncOperation(94, { fileName: text }, FileKind)
export const lineImage = asyncOperation(149, { communityId: text, channelId: text, messageId: text }, bytes)
export const maxFileBytes = syncOperation(158, {}, u32)
export const maxFiles = syncOperation(159, {}, u32)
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
export const sendImage = asyncOperation(
  249,
  { communityId: text, channelId: text, picture: bytes, text: text, threadId: optional(text) },
  nothing,
)
