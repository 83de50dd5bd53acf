/** The picture of a message. A click shows it in the whole window. */
import CircularProgress from '@mui/material/CircularProgress'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { FetchedPictures, useFetchedPicture } from '../parts/fetched_pictures'
import { SizedPicture } from '../parts/sized_picture'
import { type MessageIds, messageKey } from './message_ids'
import style from './message_picture.module.css'
import { sizeFor } from './picture_size'
import { showPicture } from './picture_viewer'

interface MessageImageProps extends MessageIds {
  readonly image: core.ImageView
  /** The message is being sent. */
  readonly sending?: boolean
}

/** By message. */
export const messageImages = new FetchedPictures({ maxBytes: 24 * 1024 * 1024, maxEntries: 64 })

/**
 * `message` is what remains without the picture and the sending state: the ids that serve both as
 * the key and as the request.
 */
export const MessageImage = ({ image, sending, ...message }: MessageImageProps) => {
  const l = useL()
  // Keyed by all three ids, since a message's id alone isn't unique.
  const { bytes, broken, markBroken } = useFetchedPicture(messageImages, messageKey(message), () =>
    core.lineImage(message),
  )
  // Computed from the size stated in the line, so the button has its final size before the bytes
  // arrive and the list doesn't shift.
  const size = sizeFor(image.width, image.height, 360)
  // Also reached when bytes arrived but can't be drawn, through markBroken below.
  if (broken) {
    return (
      <p className={style.missing} style={{ width: size.width }}>
        {l.imageLoadFailed}
      </p>
    )
  }
  // Disabled until there are bytes. The check in onClick also assures the type checker that they
  // exist.
  return (
    <button
      type="button"
      data-key="message-image"
      className={style.place}
      style={size}
      disabled={!bytes}
      aria-label={l.imageLabel}
      onClick={() => bytes && showPicture(bytes)}
    >
      {bytes && <SizedPicture bytes={bytes} onBroken={markBroken} />}
      {sending && <CircularProgress size={20} className={style.sending} />}
    </button>
  )
}
