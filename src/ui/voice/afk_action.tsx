/** The action that opens the settings of a community's AFK channel. */
import AwayIcon from '@mui/icons-material/BedtimeOutlined'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * Gives `false` unless the entry is of kind `community` and the person can manage it. The dialog's
 * code is loaded when the action runs. The notice and the reload follow only if the dialog reports
 * a save, not after closing unchanged.
 */
export const afkAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.canManage && {
    key: 'afk',
    label: tr.afkChannelLabel,
    icon: <AwayIcon />,
    run: async () => {
      const { showAfkDialog } = await import('./afk_dialog')
      if (!(await showAfkDialog(community))) return
      showNotice(tr.afkSettingsSaved)
      await home.data.reload()
    },
  }
