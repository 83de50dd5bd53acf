/** What moderators do to members, themselves or through a bot. */
import { everyone, mayGiveTo } from '../../model/community'
import { type Member, member, role } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import { type Guard, members, type OfMember, type OtherMember, whoMayActOn } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { longestTimeout } from './model'

interface OfRole extends OfMember {
  readonly roleId: number
}

/**
 * Puts back the whole row that the guard has read, with only the fields in `changes` replaced. So
 * `other` has to come fresh from a guard: an older row would bring back old values of the other
 * fields.
 */
export const changeMember = ({ rows }: HomeNode, { community, userId, row }: OtherMember, changes: Partial<Member>) =>
  rows.put(community.id, member, userId, { ...row, ...changes })

export const whoMayTimeOut = whoMayActOn('kick', "You can't put this member in a timeout.")

export const timeOut = (
  node: HomeNode,
  other: OtherMember,
  { seconds, reason }: { readonly seconds: number; readonly reason: string },
  who: SignedIn,
) => {
  // Zero, negative numbers and NaN fail here too. The longest choice, 604,800 seconds, is exactly
  // 7 days and still passes.
  demand(seconds > 0 && seconds <= longestTimeout, 'A timeout is at most 7 days.')
  demand(reason.length <= 200, 'A reason is at most 200 characters.')
  // The end is stored as a point in time: 60 seconds become now plus 60,000 milliseconds. A new
  // timeout replaces the current one, even if it ends sooner.
  changeMember(node, other, { timeoutUntil: Date.now() + seconds * 1000, timeoutReason: reason })
  node.log(other.community.id, who.accountId, { action: 'timeout', memberId: other.userId, number: seconds, reason })
}

/** Plain roles, which neither moderate nor manage, can be given to members with higher roles too. */
export const whoMayGiveRole: Guard<OfRole, OtherMember & { readonly roleId: number }> = (node, args, who) => {
  const { community } = members(node, args, who)
  const { userId, roleId } = args
  demand(community.get(role, String(roleId)) !== undefined, 'That role no longer exists.')
  demand(roleId !== everyone, 'bad role id')
  demand(mayGiveTo(community, who.accountId, userId, String(roleId)))
  // `giveRole` builds the new list from this row's `roleIds`, so somebody without a member row is
  // refused here.
  return { community, userId, roleId, row: community.get(member, userId) ?? refuse('not a member') }
}

export const giveRole = (
  node: HomeNode,
  { roleId, ...other }: OtherMember & { readonly roleId: number },
  given: boolean,
  who: SignedIn,
) => {
  const { community, userId, row } = other
  // Taken out first in both cases, so that giving a role twice doesn't list it twice: [5, 7] given
  // 5 becomes [7, 5]. Taking a role that the member doesn't have leaves the list as it was.
  const others = row.roleIds.filter((id) => id !== roleId)
  changeMember(node, other, { roleIds: given ? [...others, roleId] : others })
  node.log(community.id, who.accountId, {
    action: given ? 'role_given' : 'role_taken',
    memberId: userId,
    role: String(roleId),
  })
}
