/** The action that opens the channels that a community follows, for people who manage it. */
import FollowsIcon from '@mui/icons-material/CampaignOutlined'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

export const followsAction = (community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.canManage && {
    key: 'follows',
    label: tr.followsMenu,
    icon: <FollowsIcon />,
    run: async () => {
      const { showFollowsDialog } = await import('./follows_dialog')
      await showFollowsDialog(community)
    },
  }
