/**
 * What a message can contain besides its text. Files and pictures are stored on the node, sealed; the keys to open them are in
 * these records, inside the sealed message.
 */
import { bool, bytes, optional, text, u32, type Value } from '../../src/core_bridge/wire'
import { field, growing, listUpTo, textUpTo } from './growing'

/** How many files can go with one message, and how large each may be. */
export const mostFiles = 5
export const mostFileBytes = 5 * 1024 ** 2
/** How many options a poll can have. */
export const mostOptions = 10
const longestName = 300
export const longestInLink = { address: 2000, title: 300, description: 1000, siteName: 100 } as const

const sealed = {
  fileId: field(1, text),
  key: field(2, bytes),
  /**
   * Of the content, because everybody who can read the message has the key, and could seal something else with it. Empty in
   * messages of earlier versions.
   */
  digest: field(6, bytes),
}
export const SealedFile = growing(sealed)
export type SealedFile = Value<typeof SealedFile>

export const AttachedFile = growing({ ...sealed, name: field(3, textUpTo(longestName)), size: field(4, u32) })
export type AttachedFile = Value<typeof AttachedFile>

export const AttachedPicture = growing({ ...sealed, width: field(3, u32), height: field(4, u32) })
export type AttachedPicture = Value<typeof AttachedPicture>

export const AttachedVoice = growing({
  ...sealed,
  durationMs: field(3, u32),
  levels: field(4, bytes),
  /** A description by the sender, shown where the recording can't be played. */
  label: field(5, textUpTo(longestName)),
})
export type AttachedVoice = Value<typeof AttachedVoice>

/** Sent as a sealed picture, so that readers needn't load it from the GIF service. */
export const Gif = growing({
  ...sealed,
  width: field(3, u32),
  height: field(4, u32),
  title: field(5, textUpTo(longestName)),
})
export type Gif = Value<typeof Gif>

export const Poll = growing({
  question: field(1, text),
  options: field(2, listUpTo(mostOptions, text)),
  multiple: field(3, bool),
})
export type Poll = Value<typeof Poll>

export const LinkCard = growing({
  address: field(1, textUpTo(longestInLink.address)),
  title: field(2, textUpTo(longestInLink.title)),
  description: field(3, textUpTo(longestInLink.description)),
  siteName: field(4, textUpTo(longestInLink.siteName)),
  picture: field(5, optional(AttachedPicture)),
})
export type LinkCard = Value<typeof LinkCard>

const AttachedSticker = growing({ id: field(1, text), name: field(2, textUpTo(longestName)) })

/** These fields are part of `Content` in `rows.ts`, where 1 to 5 are taken. */
export const attached = {
  picture: field(6, optional(AttachedPicture)),
  files: field(7, listUpTo(mostFiles, AttachedFile)),
  gif: field(8, optional(Gif)),
  poll: field(9, optional(Poll)),
  link: field(10, optional(LinkCard)),
  sticker: field(11, optional(AttachedSticker)),
  voice: field(12, optional(AttachedVoice)),
}
const Attached = growing(attached)
export type Attached = Value<typeof Attached>

/** All files of a message that are stored on the node. */
export const filesIn = ({ picture, files, gif, link, voice }: Attached): readonly SealedFile[] =>
  [picture, ...files, gif, link?.picture, voice].filter((file) => file !== undefined)

/** Whether a message contains anything for which its author needs the right to attach. */
export const isAttaching = ({ picture, files, gif, sticker, voice }: Attached) =>
  files.length > 0 || [picture, gif, sticker, voice].some((one) => one !== undefined)
