/** The ways into communities and conversations: making them, joining them, and inviting others. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import { last } from '../channel/channel_order'
import { showCreateChannelDialog } from '../channel/create_channel_dialog'
import { runChange } from '../home/home_change'
import type { HomeScreenState } from '../home/home_screen_state'
import { showNewMessageDialog } from '../people/new_message_dialog'
import { showInviteDialog } from './invite_dialog'
import { showInvitesDialog } from './invites_dialog'
import { showJoinLinkDialog } from './join_link_dialog'
import { showNewCommunityDialog } from './new_community_dialog'

/** The role that every member has; it lets nobody into a private channel. */
const everyone = 0

export const newCommunity = async (home: HomeScreenState) => {
  const communityId = await showNewCommunityDialog()
  if (communityId === undefined) return
  await runChange(
    home,
    async () => {
      const firstChannel = { name: 'general', encrypted: true, isPrivate: false, roleIds: [] }
      const channelId = await core.createChannel({ communityId, ...firstChannel })
      await home.place.open(communityId, channelId, { inDirect: false })
    },
    tr.communityCreateFailed,
  )
}

export const joinByLink = async (home: HomeScreenState) => {
  const communityId = await showJoinLinkDialog()
  if (communityId === undefined) return
  await home.place.openCommunity(communityId)
  home.closeDrawers()
  showNotice(tr.communityJoined)
}

/** Shows the invitations that wait, after asking for new ones, and accepts the chosen one. */
export const openInvites = async (home: HomeScreenState) => {
  await home.sync.refreshInvites()
  if (home.ended) return
  const { invites } = home.sync
  const inviteId = await showInvitesDialog(invites)
  if (inviteId === undefined) return
  const inDirect = invites.find(({ id }) => id === inviteId)?.kind !== 'community'
  await runChange(
    home,
    async () => {
      const communityId = await core.joinInvite({ inviteId })
      await home.place.open(communityId, undefined, { inDirect })
      home.closeDrawers()
    },
    tr.communityJoinFailed,
  )
  await home.sync.refreshInvites()
}

/** Invites people to the open community, with a link or by their address. */
export const invite = async (home: HomeScreenState) => {
  const community = home.place.currentCommunity
  if (!community) return
  const { communityId, name } = community
  if (await showInviteDialog(communityId, name)) showNotice(tr.inviteSent)
}

const openConversation = (home: HomeScreenState, start: () => Promise<core.ConversationView>) =>
  runChange(
    home,
    async () => {
      const { conversationId } = await start()
      await home.place.openConversation(conversationId)
    },
    tr.conversationStartFailed,
  )

/** Starts a conversation with people whose addresses the person knows. */
export const newMessage = async (home: HomeScreenState) => {
  const conversationId = await showNewMessageDialog()
  if (conversationId !== undefined) await home.place.openConversation(conversationId)
}

/** Opens the conversation with a member of the open community, made if there is none. */
export const messageMember = (home: HomeScreenState, communityId: string, userId: string) =>
  openConversation(home, () => core.messageMember({ communityId, userId }))

/** Makes a channel in the open community and goes there. */
export const newChannel = async (home: HomeScreenState) => {
  const { currentCommunity: community } = home.place
  if (!community) return
  const { communityId, name: communityName, serverAddress, categories } = community
  const roles = home.data.moderation?.roles.filter(({ roleId }) => roleId !== everyone) ?? []
  const created = await showCreateChannelDialog({ communityId, communityName, serverAddress, categories, roles })
  if (!created) return
  const { channelId, categoryId, kind } = created
  await runChange(
    home,
    async () => {
      await home.place.open(communityId, channelId, { inDirect: false })
      if (categoryId !== undefined) await core.moveChannel({ communityId, channelId, categoryId, position: last })
      if (kind !== 'text') await core.setChannelKind({ communityId, channelId, kind })
    },
    tr.channelCreateFailed,
  )
}
