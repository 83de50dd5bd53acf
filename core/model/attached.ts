/**
 * What a message can hold besides its text. Files and pictures lie sealed on the node; the keys that open them are in here,
 * inside of the message.
 */
import { bool, bytes, list, optional, text, u32, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'

const noBytes: Uint8Array = new Uint8Array()

const sealed = { fileId: field(text, ''), key: field(bytes, noBytes) }
export const SealedFile = growing(sealed)
export type SealedFile = Value<typeof SealedFile>

export const AttachedFile = growing({ ...sealed, name: field(text, ''), size: field(u32, 0) })
export type AttachedFile = Value<typeof AttachedFile>

export const AttachedPicture = growing({ ...sealed, width: field(u32, 0), height: field(u32, 0) })
export type AttachedPicture = Value<typeof AttachedPicture>

export const AttachedVoice = growing({
  ...sealed,
  durationMs: field(u32, 0),
  levels: field(bytes, noBytes),
  /** Its sender's words for it, where it can't be played. */
  label: field(text, ''),
})
export type AttachedVoice = Value<typeof AttachedVoice>

export const Gif = growing({
  address: field(text, ''),
  width: field(u32, 0),
  height: field(u32, 0),
  title: field(text, ''),
})
export type Gif = Value<typeof Gif>

export const Poll = growing({
  question: field(text, ''),
  options: field<readonly string[]>(list(text), []),
  multiple: field(bool, false),
})
export type Poll = Value<typeof Poll>

export const LinkCard = growing({
  address: field(text, ''),
  title: field(text, ''),
  description: field(text, ''),
  siteName: field(text, ''),
  picture: field<AttachedPicture | undefined>(optional(AttachedPicture), undefined),
})
export type LinkCard = Value<typeof LinkCard>

const AttachedSticker = growing({ id: field(text, ''), name: field(text, '') })
type AttachedSticker = Value<typeof AttachedSticker>

/** The fields that a message's content has for all this. */
export const attached = {
  picture: field<AttachedPicture | undefined>(optional(AttachedPicture), undefined),
  files: field<readonly AttachedFile[]>(list(AttachedFile), []),
  gif: field<Gif | undefined>(optional(Gif), undefined),
  poll: field<Poll | undefined>(optional(Poll), undefined),
  link: field<LinkCard | undefined>(optional(LinkCard), undefined),
  sticker: field<AttachedSticker | undefined>(optional(AttachedSticker), undefined),
  voice: field<AttachedVoice | undefined>(optional(AttachedVoice), undefined),
}
const Attached = growing(attached)
export type Attached = Value<typeof Attached>

/** Everything of a message that the node keeps beside it. */
export const filesIn = ({ picture, files, link, voice }: Attached): readonly SealedFile[] =>
  [picture, ...files, link?.picture, voice].filter((file) => file !== undefined)

/** Whether it holds something that takes the right to attach. */
export const isAttaching = ({ picture, files, gif, sticker, voice }: Attached) =>
  files.length > 0 || [picture, gif, sticker, voice].some((one) => one !== undefined)
