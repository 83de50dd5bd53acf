/**
 * Tells the person what has changed their voice connection without their doing. It stays at the top of the window until they
 * close it.
 */
import CloseIcon from '@mui/icons-material/CloseRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { Strip } from '../parts/strip'

export const VoiceNotice = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { notice } = home.voice
  if (notice === undefined) return null
  return (
    <Strip
      role="alert"
      tone="warning"
      data-key="voice-notice"
      actions={
        <IconAction data-key="voice-notice-close" label={l.actionClose} onClick={() => home.voice.closeNotice()}>
          <CloseIcon />
        </IconAction>
      }
    >
      {notice}
    </Strip>
  )
})
