/** A tinted box with what there is to know about a place, over what stands there. */
import type { ReactNode } from 'react'
import style from './banner.module.css'

interface BannerProps {
  readonly icon: ReactNode
  /** Of the icon, and of the tint. */
  readonly color: string
  readonly text: ReactNode
}

export const Banner = ({ icon, color, text }: BannerProps) => (
  <p className={style.banner} style={{ color }}>
    {icon}
    <span className={style.text}>{text}</span>
  </p>
)
