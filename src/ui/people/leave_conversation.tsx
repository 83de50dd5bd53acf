/** The way out of a conversation: it is closed while nobody else has come, and a group can be left. */
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'

const close = (home: HomeScreenState, conversationId: string) =>
  home.place.leave(conversationId, () =>
    home.change(() => core.closeConversation({ conversationId }), tr.conversationCloseFailed, tr.conversationClosed),
  )

const leave = async (home: HomeScreenState, { communityId, name }: core.CommunityView) => {
  const sure = await confirm({
    title: tr.communityLeaveConfirm(name),
    explanation: tr.communityLeaveExplain,
    yes: tr.actionLeave,
    danger: true,
  })
  if (!sure) return
  await home.place.leave(communityId, () =>
    home.change(
      () => core.leaveCommunity({ communityId }),
      (error) => tr.communityLeaveFailed({ community: name, error }),
      tr.communityLeft(name),
    ),
  )
}

export const leaveConversationAction = (home: HomeScreenState, community: core.CommunityView): Action | false => {
  const { communityId, kind, memberCount, isOwner } = community
  if (kind === 'community') return false
  const about = { icon: <LeaveIcon />, danger: true, startsGroup: true }
  if (memberCount === 1 && isOwner) {
    return { ...about, key: 'close-conversation', label: tr.conversationClose, run: () => close(home, communityId) }
  }
  return kind === 'group' && { ...about, key: 'leave-group', label: tr.actionLeave, run: () => leave(home, community) }
}
