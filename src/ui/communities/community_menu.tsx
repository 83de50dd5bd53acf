/** The menu of a community or conversation. Each action comes from its feature, and is left out if it doesn't apply. */
import { communityMuteKey } from '../../background/mutes'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { botsAction } from '../bots/bots_action'
import { newCategoryAction } from '../channels/channel_categories'
import { listingAction } from '../discovery/listing_action'
import { emojiAction } from '../emoji/emoji_action'
import { eventsAction } from '../events/open_events'
import { followsAction } from '../follows/follows_action'
import type { HomeScreenState } from '../home/home_screen_state'
import { muteAction } from '../parts/mutes'
import { closeConversationAction, leaveConversationAction } from '../people/leave_conversation'
import { partnerProfileAction } from '../people/open_profile'
import { rolesAction } from '../roles/roles_action'
import { afkAction } from '../voice/afk_action'
import { bansAction } from './bans_action'
import { notifyAction } from './community_notify'
import { pictureAction } from './community_picture'
import { deleteAction } from './delete_community'
import { leaveAction } from './leave_community'
import { logAction } from './log_action'
import { moveAction } from './move_community'
import { spamProtectionAction } from './protect_action'
import { storageAction } from './storage_action'

/**
 * Built when the menu is opened, from the community as it was passed in. A feature's function
 * returns its action, or false where it doesn't apply, so the owner's and manager's conditions
 * stay in the features and aren't repeated here. For a conversation, for example, pictureAction
 * and deleteAction both give false.
 */
const communityActions = (home: HomeScreenState, community: CommunityView, at: Point | Element): readonly Action[] => {
  const { communityId, name, kind } = community
  // Only a real community gets the fixed label. Other kinds are muted under their own name.
  const muteLabel = kind === 'community' ? tr.muteCommunity : tr.muteTarget(name)
  // notifyAction also takes the position, because its entry opens a second menu there. A new
  // feature joins the menu by adding its function to this list.
  return actionsOf(
    partnerProfileAction(home, community),
    notifyAction(community, at),
    muteAction(communityMuteKey(communityId), name, muteLabel),
    eventsAction(home, community),
    followsAction(community),
    listingAction(community),
    newCategoryAction(home, community),
    pictureAction(home, community),
    emojiAction(community),
    botsAction(community),
    rolesAction(home, community),
    bansAction(home, community),
    spamProtectionAction(home, community),
    logAction(community),
    afkAction(home, community),
    storageAction(community),
    moveAction(home, community),
    leaveAction(home, community),
    closeConversationAction(home, community),
    leaveConversationAction(home, community),
    deleteAction(home, community),
  )
}

/**
 * The position serves twice: for this menu, and for the menu of notification levels that can
 * follow it. The community's name is passed as the title, so it is clear which tile was meant.
 */
export const showCommunityMenu = (home: HomeScreenState, community: CommunityView, at: Point | Element) =>
  showMenu(at, communityActions(home, community, at), community.name)
