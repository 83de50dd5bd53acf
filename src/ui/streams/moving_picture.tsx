/** A camera or screen as it is now. */
import { useCallback } from 'react'
import { showTexture } from '../../platform/textures'
import style from './moving_picture.module.css'

interface MovingPictureProps {
  readonly texture: number
  readonly 'data-key': string
  /** What is read aloud; without it the picture is part of something that has a name. */
  readonly label?: string
  /** Fills its place, though something is cut off. */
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
        // a small window in front of all others would stay with its last picture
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
