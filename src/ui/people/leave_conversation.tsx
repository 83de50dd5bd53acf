/** The way out of a conversation: it is closed while nobody else has come, and a group can be left. */
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { leave } from '../community/leave_community'
import type { HomeScreenState } from '../home/home_screen_state'

const close = (home: HomeScreenState, conversationId: string) =>
  home.place.leave(conversationId, () =>
    home.change(() => core.closeConversation({ conversationId }), tr.conversationCloseFailed, tr.conversationClosed),
  )

export const leaveConversationAction = (home: HomeScreenState, community: core.CommunityView): Action | false => {
  const { communityId, kind, memberCount, isOwner } = community
  if (kind === 'community') return false
  const about = { icon: <LeaveIcon />, danger: true, startsGroup: true }
  if (memberCount === 1 && isOwner) {
    return { ...about, key: 'close-conversation', label: tr.conversationClose, run: () => close(home, communityId) }
  }
  return (
    kind === 'group' && {
      ...about,
      key: 'leave-group',
      label: tr.actionLeave,
      run: () => leave(home, community, tr.actionLeave),
    }
  )
}
