/** The action that opens the screen which a person in the call is sharing. */
import WatchIcon from '@mui/icons-material/ScreenShareOutlined'
import type { VoicePersonView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { watchStream } from './screen_share'

export const watchAction = (home: HomeScreenState, { userId }: VoicePersonView): Action | false => {
  const stream = home.share.liveStreamOf(userId)
  return (
    stream !== undefined && {
      key: 'watch',
      label: tr.streamSharingWatch,
      icon: <WatchIcon />,
      run: () => watchStream(home, stream.id),
    }
  )
}
