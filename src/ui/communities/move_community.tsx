/** Moves a community to another node, which its owner chooses. */
import MoveIcon from '@mui/icons-material/DnsOutlined'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { serverName } from '../parts/server_name'

/**
 * Makes the browser ask before the page is left. It has a name because `removeEventListener` needs
 * the very function that was added.
 */
const askBeforeClosing = (event: BeforeUnloadEvent) => event.preventDefault()

/** Returns true if the community has moved. */
export const showMoveCommunity = async ({ communityId, name, serverAddress }: core.CommunityView) => {
  const { showMoveDialog } = await import('../parts/move_dialog')
  return showMoveDialog({
    title: tr.communityMoveTitle(name),
    explain: tr.communityMoveExplain,
    // Without an answer about the bots the note is left out, just as it is when there are none.
    loadNote: async () => {
      const bots = (await quietly(core.bots({ communityId }))) ?? []
      return bots.length > 0 ? tr.communityMoveBots : undefined
    },
    progressText: (server) => tr.communityMoving({ community: name, server }),
    presentAddress: serverAddress,
    move: async (newAddress) => {
      // this page copies the community: the bots come last, and would be missing if it were closed before
      window.addEventListener('beforeunload', askBeforeClosing)
      try {
        await core.moveCommunity({ communityId, serverAddress: newAddress })
      } finally {
        // Also runs when the move fails; the error then goes on to the dialog, and the notice of
        // success is skipped.
        window.removeEventListener('beforeunload', askBeforeClosing)
      }
      showNotice(tr.communityMoved({ community: name, server: serverName(newAddress) }))
    },
  })
}

const move = async (home: HomeScreenState, community: core.CommunityView) => {
  // The data is reloaded only after a move; closing the dialog without one changes nothing.
  if (await showMoveCommunity(community)) await home.data.reload()
}

/**
 * Offered to the owners of communities; for groups and for other members this is false.
 */
export const moveAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind === 'community' &&
  community.isOwner && {
    key: 'move',
    label: tr.communityMove,
    icon: <MoveIcon />,
    run: () => move(home, community),
  }
