/** A tinted box with a notice, such as one about the open channel. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import type { ReactNode } from 'react'
import { useL } from '../../l10n/use_l'
import style from './banner.module.css'
import { IconAction } from './icon_action'

export interface BannerProps {
  readonly icon: ReactNode
  /** The colour of the icon and of the tint. */
  readonly color: string
  readonly text: ReactNode
  /** Undefined if the banner can't be closed. */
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
