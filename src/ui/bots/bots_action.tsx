/** Opens a community's bots, for those who may manage them. */
import RobotIcon from '@mui/icons-material/SmartToyRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

export const botsAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' &&
  (community.isOwner ||
    (home.place.community === community.communityId && home.data.moderation?.perms.manageBots === true)) && {
    key: 'menu-bots',
    label: tr.botsTitle,
    icon: <RobotIcon />,
    run: async () => {
      const { showBotsDialog } = await import('./bots_dialog')
      await showBotsDialog(community)
    },
  }
