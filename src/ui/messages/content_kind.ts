/** Names the content of a message without text, such as "picture". */
import type { LineView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'

export const contentKind = ({ image, gif, poll, sticker, voice, files }: LineView) => {
  if (image) return 'picture'
  if (gif) return 'gif'
  if (poll) return 'poll'
  if (sticker) return 'sticker'
  if (voice) return 'voice'
  return files.length > 0 ? 'file' : 'text'
}

export const kindText = (l: L, kind: string) => {
  switch (kind) {
    case 'picture':
      return l.mediaPicture
    case 'gif':
      return l.mediaGif
    case 'poll':
      return l.pollLabel
    case 'voice':
      return l.voiceMessageLabel
    case 'file':
      return l.fileWord
    case 'sticker':
      return l.stickerLabel
    default:
      return ''
  }
}
