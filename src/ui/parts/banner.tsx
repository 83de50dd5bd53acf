/** A tinted box with what there is to know about a place, over what stands there. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import type { ReactNode } from 'react'
import { useL } from '../../l10n/use_l'
import style from './banner.module.css'
import { IconAction } from './icon_action'

export interface BannerProps {
  readonly icon: ReactNode
  /** Of the icon, and of the tint. */
  readonly color: string
  readonly text: ReactNode
  /** Absent where it stays as long as it is true. */
  readonly onClose?: () => void
}

export const Banner = ({ icon, color, text, onClose }: BannerProps) => {
  const l = useL()
  return (
    <p className={style.banner} style={{ color }}>
      {icon}
      <span className={style.text}>{text}</span>
      {onClose && (
        <IconAction data-key="notice-close" className={style.close} label={l.actionClose} onClick={onClose}>
          <CloseIcon />
        </IconAction>
      )}
    </p>
  )
}
