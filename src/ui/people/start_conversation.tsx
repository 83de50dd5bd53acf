/** Starts conversations: with a member of the open community, or with people whose addresses are known. */
import MessageIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

export const newMessage = async (home: HomeScreenState) => {
  const { showNewMessageDialog } = await import('./new_message_dialog')
  const communities = home.data.communities.filter(({ kind }) => kind === 'community')
  const conversationId = await showNewMessageDialog(communities.map(({ communityId }) => communityId))
  if (conversationId !== undefined) await home.place.openConversation(conversationId)
}

/** Opens the conversation with a member, made if there is none. */
const messageMember = (home: HomeScreenState, communityId: string, userId: string) =>
  home.change(
    () => home.place.startConversation(() => core.messageMember({ communityId, userId })),
    tr.conversationStartFailed,
  )

/** The same with anybody whom the person knows. */
export const messagePerson = (home: HomeScreenState, userId: string) =>
  home.change(() => home.place.startConversation(() => core.messagePeer({ userId })), tr.conversationStartFailed)

export const messageAction = (
  home: HomeScreenState,
  { communityId }: core.CommunityView,
  { userId, botKind }: core.MemberView,
): Action | false =>
  botKind !== 'webhook' && {
    key: 'message',
    label: tr.memberMessage,
    icon: <MessageIcon />,
    run: () => messageMember(home, communityId, userId),
  }
