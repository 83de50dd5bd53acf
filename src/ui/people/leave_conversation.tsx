/** Actions that close a conversation until a new message comes, or leave it. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { leave } from '../communities/leave_community'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'

/**
 * Gives false for a community, so this entry exists only for direct conversations and groups.
 * Closing runs at once without a question, unlike leaving.
 */
export const closeConversationAction = (
  { closedConversations }: HomeScreenState,
  { communityId, kind }: core.CommunityView,
): Action | false =>
  kind !== 'community' && {
    key: 'close-conversation',
    label: tr.conversationClose,
    icon: <CloseIcon />,
    run: () => closedConversations.close(communityId),
    startsGroup: true,
  }

const leaveDirect = async (home: HomeScreenState, { communityId, name, memberCount }: core.CommunityView) => {
  // The count includes the person: with 1 nobody else is left, and the question comes without its
  // explanation.
  const isOtherThere = memberCount > 1
  const sure = await confirm({
    title: tr.conversationLeaveConfirm(name),
    explanation: isOtherThere ? tr.conversationLeaveExplain(name) : undefined,
    yes: tr.actionLeave,
    danger: true,
  })
  if (!sure) return
  // This compares the open conversation's id with the one being left, so it has to run while that
  // conversation is still open. After a refusal in the dialog, neither this nor the leaving
  // happens.
  home.friends.showInsteadOf(communityId)
  await home.place.leave(communityId, () =>
    home.change(() => core.leaveCommunity({ communityId }), tr.conversationCloseFailed, tr.conversationClosed),
  )
}

export const leaveConversationAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind !== 'community' && {
    key: 'leave-conversation',
    label: tr.actionLeave,
    icon: <LeaveIcon />,
    // Only direct conversations use the wording and the page switch above. A group goes through
    // the same steps as a community, with this label.
    run: () => (community.kind === 'direct' ? leaveDirect(home, community) : leave(home, community, tr.actionLeave)),
    danger: true,
  }
