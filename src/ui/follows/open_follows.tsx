/** The way to what a community follows. */
import FollowsIcon from '@mui/icons-material/CampaignOutlined'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

/**
 * Imports the dialog's code only when a manager chooses the action, then waits for the dialog.
 */
const openFollows = async (community: CommunityView) => {
  const { showFollowsDialog } = await import('./follows_dialog')
  await showFollowsDialog(community)
}

/**
 * Is `false` unless this is a real community and the person can manage it.
 */
export const followsAction = (community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.canManage && {
    key: 'follows',
    label: tr.followsMenu,
    icon: <FollowsIcon />,
    run: () => openFollows(community),
  }
