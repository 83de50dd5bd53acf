/** Opens a community's bots, for those who may manage them. */
import RobotIcon from '@mui/icons-material/SmartToyRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

/**
 * Yields false unless the entry is a community whose perms include manageBots; the dialog's module
 * is loaded only when the action runs, so offering the action doesn't load it.
 */
export const botsAction = (community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.perms.manageBots && {
    key: 'menu-bots',
    label: tr.botsTitle,
    icon: <RobotIcon />,
    run: async () => {
      const { showBotsDialog } = await import('./bots_dialog')
      await showBotsDialog(community)
    },
  }
