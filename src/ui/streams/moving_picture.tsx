/** Shows the live picture of a camera or screen. */
import { useCallback } from 'react'
import { showTexture } from '../../platform/textures'
import style from './moving_picture.module.css'

interface MovingPictureProps {
  readonly texture: number
  readonly 'data-key': string
  /** The name for screen readers. Without it, the picture belongs to an element that has a name. */
  readonly label?: string
  /** Fills the element, even if parts of the picture are cut off. */
  readonly fills?: boolean
  readonly mirrored?: boolean
}

export const MovingPicture = ({ texture, label, fills, mirrored, 'data-key': dataKey }: MovingPictureProps) => {
  const show = useCallback(
    (video: HTMLVideoElement | null) => {
      if (!video) return undefined
      const end = showTexture(texture, video)
      return () => {
        end()
        // otherwise the picture-in-picture window would stay open with the last picture
        if (document.pictureInPictureElement === video) document.exitPictureInPicture().catch(() => {})
      }
    },
    [texture],
  )
  const classes = [style.picture, fills && style.fills, mirrored && style.mirrored]
  return (
    <video
      ref={show}
      data-key={dataKey}
      {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
      className={classes.filter(Boolean).join(' ')}
      autoPlay
      muted
      playsInline
    />
  )
}
