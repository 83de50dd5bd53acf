/**
 * A GIF from the GIF service, in messages and in the picker. The core fetches it, so that the service doesn't learn who sees
 * it.
 */
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { FetchedPictures, useFetchedPicture } from '../parts/fetched_pictures'
import { SizedPicture } from '../parts/sized_picture'
import style from './message_picture.module.css'
import { sizeFor } from './picture_size'

/** All GIFs that were fetched, by their address. */
export const messageGifs = new FetchedPictures({ maxBytes: 16 * 1024 * 1024, maxEntries: 60 })

interface GifPictureProps {
  readonly address: string
  /** In pixels; 0 if unknown. */
  readonly width: number
  readonly height: number
  readonly maxSide: number
}

export const GifPicture = ({ address, width, height, maxSide }: GifPictureProps) => {
  const l = useL()
  const { bytes, broken, markBroken } = useFetchedPicture(messageGifs, address, () => core.gifBytes({ address }))
  const size = sizeFor(width, height, maxSide)
  if (broken) {
    return (
      <span className={style.missing} style={{ width: size.width }}>
        {l.gifUnavailable}
      </span>
    )
  }
  return (
    <span className={style.place} style={size}>
      {bytes && <SizedPicture bytes={bytes} fit="contain" label={l.mediaGif} onBroken={markBroken} />}
    </span>
  )
}

export const MessageGif = ({ gif }: { readonly gif: core.GifView }) => (
  <div data-tip={gif.title}>
    <GifPicture {...gif} maxSide={300} />
  </div>
)
