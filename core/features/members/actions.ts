/** What moderators do to members, by hand or through a bot. */
import { everyone, mayActOn, mayGiveTo } from '../../model/community'
import { officeScope } from '../../model/kind'
import { ban, type Member, member, role } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand, ownCommunity, refuse } from '../../node/rules'
import { longestTimeout } from './model'

interface OfMember {
  readonly communityId: string
  readonly userId: string
}

export const changeMember = (node: HomeNode, { communityId, userId }: OfMember, changes: Partial<Member>) => {
  const known = node.communities.find(communityId)?.get(member, userId) ?? refuse('not a member')
  node.rows.put(communityId, member, userId, { ...known, ...changes })
}

export const removeMember = (node: HomeNode, of: OfMember & { readonly banned: boolean }, who: SignedIn) => {
  const { communityId, userId, banned } = of
  const community = ownCommunity(node.communities, communityId, who)
  demand(mayActOn(community, who.accountId, userId, banned ? 'ban' : 'kick'))
  if (banned) node.rows.put(officeScope(communityId), ban, userId, { by: who.accountId, at: Date.now() })
  node.people.remove(community, userId)
  node.log(communityId, who.accountId, { action: banned ? 'ban' : 'kick', memberId: userId })
}

export const timeOut = (
  node: HomeNode,
  of: OfMember & { readonly seconds: number; readonly reason: string },
  who: SignedIn,
) => {
  const { communityId, userId, seconds, reason } = of
  const community = ownCommunity(node.communities, communityId, who)
  demand(mayActOn(community, who.accountId, userId, 'kick'), "You can't put this member in a timeout.")
  demand(seconds > 0 && seconds <= longestTimeout, 'A timeout is at most 7 days.')
  demand(reason.length <= 200, 'A reason is at most 200 characters.')
  changeMember(node, of, { timeoutUntil: Date.now() + seconds * 1000, timeoutReason: reason })
  node.log(communityId, who.accountId, { action: 'timeout', memberId: userId, number: seconds, reason })
}

export const giveRole = (
  node: HomeNode,
  of: OfMember & { readonly roleId: number; readonly given: boolean },
  who: SignedIn,
) => {
  const { communityId, userId, roleId, given } = of
  const community = ownCommunity(node.communities, communityId, who)
  demand(community.get(role, String(roleId)) !== undefined, 'That role no longer exists.')
  demand(roleId !== everyone, 'bad role id')
  demand(mayGiveTo(community, who.accountId, userId, String(roleId)))
  const others = (community.get(member, userId)?.roleIds ?? []).filter((id) => id !== roleId)
  changeMember(node, of, { roleIds: given ? [...others, roleId] : others })
  node.log(communityId, who.accountId, {
    action: given ? 'role_given' : 'role_taken',
    memberId: userId,
    role: String(roleId),
  })
}
