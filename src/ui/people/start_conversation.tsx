/** Starts conversations with members of the open community, other known people, or people whose address is known. */
import MessageIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

/** Lets the person choose whom to write to, and opens the conversation with them. */
export const newMessage = async (home: HomeScreenState) => {
  const { showNewMessageDialog } = await import('./new_message_dialog')
  // without conversations, which are in the same list
  const communities = home.data.communities.filter(({ kind }) => kind === 'community')
  const conversationId = await showNewMessageDialog(communities.map(({ communityId }) => communityId))
  if (conversationId !== undefined) await home.place.openConversation(conversationId)
}

/** Opens the conversation with a member, and creates it if there is none. */
const messageMember = (home: HomeScreenState, communityId: string, userId: string) =>
  home.change(
    () => home.place.startConversation(() => core.messageMember({ communityId, userId })),
    tr.conversationStartFailed,
  )

/** Like `messageMember`, for anybody whom the account knows, such as a friend from another community. */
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
