/** The menu of a member of the open community. Each action comes from its feature, and is left out if it doesn't apply. */
import type { CommunityView, MemberView } from '../../core_bridge/core'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { memberRolesAction } from '../roles/member_roles'
import { moderationActions } from '../voice/moderation'
import { blockAction } from './block_member'
import { makeOwnerAction } from './make_owner'
import { endTimeoutAction, timeoutAction } from './member_timeout'
import { banAction, kickAction } from './remove_member'
import { reportAction } from './report_member'
import { messageAction } from './start_conversation'

/**
 * The order here is the order of the entries. An action that doesn't apply is false and is dropped
 * by `actionsOf`. The two timeout actions exclude each other, since one needs a running timeout
 * and the other needs none. The moderation actions come as a list, hence the spread.
 */
const memberActions = (home: HomeScreenState, community: CommunityView, member: MemberView): readonly Action[] =>
  actionsOf(
    messageAction(home, community, member),
    blockAction(home, member),
    reportAction(community, member),
    memberRolesAction(home, community, member),
    timeoutAction(home, community, member),
    endTimeoutAction(home, community, member),
    ...moderationActions(home, community, member),
    makeOwnerAction(home, community, member),
    kickAction(home, community, member),
    banAction(home, community, member),
  )

/**
 * The entries are built when the menu opens, so they follow the member view passed in and the time
 * of the click. Without an open community nothing is shown.
 */
export const showMemberMenu = (home: HomeScreenState, member: MemberView, at: Point | Element) => {
  const { currentCommunity: community } = home.place
  if (community) showMenu(at, memberActions(home, community, member), member.name)
}
