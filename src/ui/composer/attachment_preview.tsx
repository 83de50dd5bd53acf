/** The picture or GIF that will be sent with the message, with a button that removes it. Shown above the composer. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import type { GifItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { GifPicture } from '../messages/gif_picture'
import { IconAction } from '../parts/icon_action'
import { SizedPicture } from '../parts/sized_picture'
import style from './attachments.module.css'

interface AttachmentPreviewProps {
  readonly picture?: Uint8Array
  /** Shown if there is no picture. */
  readonly gif?: GifItemView
  readonly onRemove: () => void
}

export const AttachmentPreview = ({ picture, gif, onRemove }: AttachmentPreviewProps) => {
  const l = useL()
  return (
    <div data-key="attached-picture" className={style.strip}>
      <div className={style.thumbnail}>
        {picture ? (
          <SizedPicture bytes={picture} label={l.attachmentImageLabel} />
        ) : (
          gif && <GifPicture address={gif.preview} width={gif.width} height={gif.height} maxSide={72} />
        )}
      </div>
      <span className={style.caption}>{picture ? l.attachmentImageHint : l.attachmentGifHint}</span>
      <IconAction data-key="attachment-remove" label={l.attachmentRemove} onClick={onRemove}>
        <CloseIcon />
      </IconAction>
    </div>
  )
}
