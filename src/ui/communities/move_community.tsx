/** Moves a community to the node that its owner chooses. */
import MoveIcon from '@mui/icons-material/DnsOutlined'
import type * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

const move = async (home: HomeScreenState, community: core.CommunityView) => {
  const { showMoveDialog } = await import('./move_dialog')
  if (await showMoveDialog(community)) await home.data.reload()
}

export const moveAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind === 'community' &&
  community.isOwner && {
    key: 'move',
    label: tr.communityMove,
    icon: <MoveIcon />,
    run: () => move(home, community),
  }
