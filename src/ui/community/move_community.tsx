/** Moves a community to the node that its owner chooses. */
import MoveIcon from '@mui/icons-material/DnsOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { serverName } from '../parts/server_name'

const move = async (home: HomeScreenState, { communityId, name, serverAddress }: core.CommunityView) => {
  const { showMoveDialog } = await import('./move_dialog')
  const target = await showMoveDialog(name, serverAddress)
  if (target === undefined) return
  const names = { community: name, server: serverName(target) }
  showNotice(tr.communityMoving(names))
  await home.change(
    () => core.moveCommunity({ communityId, serverAddress: target }),
    tr.communityMoveFailed,
    tr.communityMoved(names),
  )
}

export const moveAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind === 'community' &&
  community.isOwner && {
    key: 'move',
    label: tr.communityMove,
    icon: <MoveIcon />,
    run: () => move(home, community),
  }
