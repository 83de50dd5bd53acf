/** The action that opens a community's roles, for people who may manage them. */
import RolesIcon from '@mui/icons-material/ShieldOutlined'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * The value is false, not an action, if this isn't a community or the person may not manage roles.
 */
export const rolesAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.perms.manageRoles && {
    key: 'roles',
    label: tr.communityRoles,
    icon: <RolesIcon />,
    run: async () => {
      // Loaded only when the action runs.
      const { showRolesDialog } = await import('./roles_dialog')
      await showRolesDialog(community)
      // Waits for the dialog first, because roles may have been changed in it.
      await home.data.reload()
    },
  }
