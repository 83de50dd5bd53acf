/** The ways from somebody's name in the call to what they share. */
import WatchIcon from '@mui/icons-material/ScreenShareOutlined'
import type { VoicePersonView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { watchStream } from './screen_share'

export const watchAction = ({ share }: HomeScreenState, { userId }: VoicePersonView): Action | false => {
  const stream = share.liveStreamOf(userId)
  return (
    stream !== undefined && {
      key: 'watch',
      label: tr.streamSharingWatch,
      icon: <WatchIcon />,
      run: () => watchStream(share, stream.id),
    }
  )
}
