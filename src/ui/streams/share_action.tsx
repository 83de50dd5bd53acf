/** The action that shares a screen or camera with everybody in the call. */
import ShareIcon from '@mui/icons-material/ScreenShareOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { layout } from '../../toolkit/layout'
import type { HomeScreenState } from '../home/home_screen_state'
import { returnToStudio } from '../studio/open_studio'

const startSharing = async (home: HomeScreenState) => {
  // if the studio is open, the person starts the stream there
  if (returnToStudio()) return
  const { showShareSheet } = await import('./share_sheet')
  const isShared = await showShareSheet(home)
  // in a narrow window, the controls of the stream are hidden in a drawer, so they open together with its picture
  if (!isShared || !layout.isNarrow) return
  const { showLiveView } = await import('./live_view')
  await showLiveView(home)
}

export const shareAction = (home: HomeScreenState): Action | false => {
  const { status } = home.share
  return (
    status?.streamingAvailable === true &&
    status.canShare &&
    !status.live && {
      key: 'phone-share-button',
      label: tr.screenShareStart,
      icon: <ShareIcon />,
      run: () => startSharing(home),
    }
  )
}
