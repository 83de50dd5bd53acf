/** Starts the dialogs that create, discover and join communities and invite people, and opens the community afterwards. */
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { block, blockAll } from '../people/block_member'
import { openProfile } from '../people/open_profile'

export const newCommunity = async (home: HomeScreenState) => {
  const { showNewCommunityDialog } = await import('./new_community_dialog')
  const made = await showNewCommunityDialog()
  if (!made || home.ended) return
  await home.place.open(made.communityId, made.channelId, { inDirect: false })
  home.composer.focus()
}

/** Opens the community that the person has just joined; does nothing without one. */
const enter = async (home: HomeScreenState, communityId: string | undefined) => {
  if (communityId === undefined || home.ended) return
  await home.place.openCommunity(communityId)
  home.panels.closeDrawers()
  home.composer.focus()
  showNotice(tr.communityJoined)
}

export const joinByLink = async (home: HomeScreenState, link?: string) => {
  const { showJoinLinkDialog } = await import('./join_link_dialog')
  await enter(home, await showJoinLinkDialog(link))
}

export const discover = async (home: HomeScreenState) => {
  const { showDiscover } = await import('../discovery/discover_dialog')
  await enter(home, await showDiscover())
}

/** Ids of the inviters whose profile can be shown, because the account shares a community with them. */
const invitersWithProfile = async (invites: readonly core.InviteView[]) => {
  const profiles = await Promise.all(invites.map(({ inviterId }) => quietly(core.profile({ userId: inviterId }))))
  return new Set(profiles.flatMap((profile) => profile?.id ?? []))
}

/** Loads and shows open invitations, then does what the person has chosen. */
export const openInvites = async (home: HomeScreenState) => {
  await home.sync.refreshInvitesAndFriends()
  if (home.ended) return
  const { invites } = home.sync
  const { showInvitesDialog } = await import('./invites_dialog')
  const choice = await showInvitesDialog({ invites, knownPeople: await invitersWithProfile(invites) })
  if (!choice) return
  if ('inviter' in choice) return openProfile(home, choice.inviter)
  if ('blocked' in choice) {
    const people = choice.blocked.map(({ inviterId: userId, inviterName: name }) => ({ userId, name }))
    const [only] = people
    if (only && people.length === 1) await block(home, only)
    else await blockAll(home, people)
    return home.sync.refreshInvitesAndFriends()
  }
  const inviteId = choice.accepted
  const inDirect = invites.find(({ id }) => id === inviteId)?.kind !== 'community'
  await home.change(async () => {
    const wasOpened = await home.place.openWhenReady(
      () => core.joinInvite({ inviteId }),
      (communityId) => home.place.open(communityId, undefined, { inDirect }),
    )
    if (wasOpened) home.panels.closeDrawers()
    // the person has opened something else meanwhile, and stays there
    else showNotice(tr.communityJoined)
  }, tr.communityJoinFailed)
  await home.sync.refreshInvitesAndFriends()
}

/** Invites people to the open community, with a link or by their address. */
export const invite = async (home: HomeScreenState) => {
  const community = home.place.currentCommunity
  if (!community) return
  const { showInviteDialog } = await import('./invite_dialog')
  if (await showInviteDialog(community)) showNotice(tr.inviteSent)
}
