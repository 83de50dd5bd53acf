/** The action that opens the list of banned people, for those who may ban. */
import BansIcon from '@mui/icons-material/GavelRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { openProfile } from '../people/open_profile'

/**
 * Gives `false` for conversations and for people who may not ban, so the caller has to leave that
 * value out of its actions.
 */
export const bansAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.perms.ban && {
    key: 'bans',
    label: tr.bansTitle,
    icon: <BansIcon />,
    run: async () => {
      const { showBansDialog } = await import('./bans_dialog')
      // Settles once the dialog is closed, with an id only if a name was clicked. The profile
      // therefore opens after the dialog, not above it.
      const userId = await showBansDialog(community)
      if (userId !== undefined) await openProfile(home, userId)
    },
  }
