/**
 * Rules for a community's emoji, stickers and sounds. The page makes pictures fit, and the node refuses whatever breaks a rule.
 */
import { EmojiKind } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { bool, text, type Value } from '../../../src/core_bridge/wire'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { longestSoundMs, soundLengthMs } from '../../../src/platform/sound_length'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

export const Emoji = growing({
  kind: field(1, EmojiKind),
  name: field(2, text),
  animated: field(3, bool),
  fileId: field(4, text),
})
export type Emoji = Value<typeof Emoji>
export const emoji = kind(26, 'community', Emoji)

interface Form {
  /** Width and height in pixels. Sounds have none. */
  readonly side?: number
  readonly mostBytes: number
}

const forms: Readonly<Record<EmojiKind, Form>> = {
  emoji: { side: 128, mostBytes: 256 * 1024 },
  sticker: { side: 320, mostBytes: 512 * 1024 },
  sound: { mostBytes: 1024 * 1024 },
}

export const mostOfAKind = 50

/** Whether two items share a limit. Animated emoji have one of their own. */
export const countTogether = (a: Emoji, b: Emoji) =>
  a.kind === b.kind && (a.kind !== 'emoji' || a.animated === b.animated)

export const longestEmojiName = 32
export const isEmojiName = (name: string) => /^[A-Za-z0-9_]{2,}$/.test(name) && name.length <= longestEmojiName

export const unreadablePicture = "That isn't a picture Velwyn can read (use PNG, WebP, JPEG or GIF)."

export const formOf = (kind: EmojiKind) => forms[kind]

/** Fails if the content doesn't suit its kind. */
export const checkEmoji = (kind: EmojiKind, content: Uint8Array) => {
  const { side, mostBytes } = formOf(kind)
  if (content.length > mostBytes) throw new CoreError(`The file is too big: at most ${mostBytes / 1024} KB.`)
  if (side === undefined) {
    const length = soundLengthMs(content)
    if (length === undefined) throw new CoreError("That isn't a sound Velwyn can read (use Ogg Opus or WAV).")
    if (length > longestSoundMs) throw new CoreError('A sound is at most 5 seconds long.')
    return { mayBeAnimated: false }
  }
  const header = readPictureHeader(content)
  if (!header || header.width !== header.height || header.width > side) throw new CoreError(unreadablePicture)
  return { mayBeAnimated: header.mayBeAnimated }
}
