/**
 * Tells the person what has changed their voice connection without their doing. It stays at the top of the window until they
 * close it.
 */
import CloseIcon from '@mui/icons-material/CloseRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import style from './voice_notice.module.css'

export const VoiceNotice = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { notice } = home.voice
  if (notice === undefined) return null
  return (
    <div role="alert" data-key="voice-notice" className={style.notice}>
      <span className={style.text}>{notice}</span>
      <IconAction data-key="voice-notice-close" label={l.actionClose} onClick={() => home.voice.closeNotice()}>
        <CloseIcon />
      </IconAction>
    </div>
  )
})
