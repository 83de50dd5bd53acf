/** A sticker in a message: its picture, or its name if the community has removed it. */
import { observer } from 'mobx-react-lite'
import type { StickerView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { CommunityEmojis } from './community_emojis'
import { EmojiPicture } from './emoji_picture'
import style from './message_sticker.module.css'

/**
 * Looks up the message's sticker by id among the community's current items and draws it 160 pixels
 * wide.
 */
interface MessageStickerProps {
  readonly communityId: string
  readonly sticker: StickerView
}

export const MessageSticker = observer(({ communityId, sticker }: MessageStickerProps) => {
  const l = useL()
  const view = CommunityEmojis.view(communityId)
  const item = view?.items.find(({ id, kind }) => id === sticker.id && kind === 'sticker')
  // Only a loaded view can prove that the sticker is gone. Until then the empty box is drawn, and
  // the name comes from the message itself.
  if (view && !item) return <p className={style.missing}>{l.stickerRemoved(sticker.name)}</p>
  return (
    <div className={style.sticker}>
      {item && <EmojiPicture key={item.id} communityId={communityId} item={item} size={160} />}
    </div>
  )
})
