/** The action that opens a community's protection settings, for people who manage it. */
import ShieldIcon from '@mui/icons-material/SecurityOutlined'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * Gives false unless both checks pass, so a list of actions can hold the result and leave it out.
 */
export const spamProtectionAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.canManage && {
    key: 'protect',
    label: tr.protectionTitle,
    icon: <ShieldIcon />,
    run: async () => {
      const { showProtectDialog } = await import('./protect_dialog')
      // Covers a dismissed dialog and a save that found nothing changed; neither shows the notice
      // or reloads.
      if (!(await showProtectDialog(community))) return
      showNotice(tr.protectionSaved)
      await home.data.reload()
    },
  }
