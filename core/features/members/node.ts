/** Serves changes of members: leaving, removing, bans, nicknames, timeouts and roles. */
import * as core from '../../../src/core_bridge/core'
import { may, mayActOn } from '../../model/community'
import { officeScope } from '../../model/kind'
import { ban, member } from '../../model/rows'
import { type Guard, members, type OfMember, type OtherMember, unlessInTimeout, whoMayActOn } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { changeMember, giveRole, timeOut, whoMayGiveRole, whoMayTimeOut } from './actions'
import { longestNickname } from './model'

/** Bans are also possible for people who have left already. */
const whoMayRemove: Guard<OfMember & { readonly banned: boolean }, Omit<OtherMember, 'row'>> = (node, args, who) => {
  const { community } = members(node, args, who)
  const { userId, banned } = args
  // Without a member row, only the node's memory of who was here tells former members from
  // strangers.
  const hasLeft = !community.get(member, userId) && node.people.wasHere(community, userId)
  // Kicks, and bans of people who are still here, take the usual way with its own checks. Just a
  // ban of somebody who has left goes on below.
  if (!banned || !hasLeft) return whoMayActOn(banned ? 'ban' : 'kick')(node, args, who)
  // There is no member row to compare with any more, so the right to ban is enough. For the same
  // reason the result has no `row`, and the handler below works with the id alone.
  demand(may(community, who.accountId, 'ban'))
  return { community, userId }
}

/** Everybody may change their own nickname. */
const whoMayName: Guard<OfMember, OtherMember> = (node, args, who) => {
  const { community } = members(node, args, who)
  const { userId } = args
  const row = community.get(member, userId)
  // For one's own nickname no right is asked for. For somebody else's, `manageRoles` has to hold
  // against that very member.
  const allowed = userId === who.accountId || mayActOn(community, who.accountId, userId, 'manageRoles')
  return row && allowed ? { community, userId, row } : refuse("You can't change this member's nickname.")
}

export const serveMembers = (node: HomeNode) => {
  const { rows, people } = node

  node.remove(core.leaveCommunity, members, (_args, { community }, who) => {
    // An owner who is the last member may leave, and so may anybody in a conversation that isn't
    // of the kind 'community'.
    const leavesOthers = community.all(member).size > 1 && community.about?.kind === 'community'
    if (leavesOthers && community.isOwner(who.accountId)) {
      refuse(
        `You own communities other people are in: ${community.about.name}. Hand each one over to someone, or delete it, first.`,
      )
    }
    people.leave(community, who.accountId)
  })

  node.remove(core.removeMember, whoMayRemove, ({ banned }, { community, userId }, who) => {
    // A kick writes no ban, so it alone doesn't keep the person from coming back. A second ban of
    // the same person replaces the first one's `by` and `at`.
    if (banned) rows.put(officeScope(community.id), ban, userId, { by: who.accountId, at: Date.now() })
    people.remove(community, userId)
    node.log(community.id, who.accountId, { action: banned ? 'ban' : 'kick', memberId: userId })
  })

  node.change(core.setTimeout, whoMayTimeOut, (args, other, who) => timeOut(node, other, args, who))
  node.change(core.setMemberRole, whoMayGiveRole, ({ given }, other, who) => giveRole(node, other, given, who))

  node.change(core.endTimeout, whoMayActOn('kick', "You can't end this member's timeout."), (_args, other, who) => {
    // Zero lies before every present time, so the page's `memberTimeout` shows nothing for this
    // member any more.
    changeMember(node, other, { timeoutUntil: 0, timeoutReason: '' })
    node.log(other.community.id, who.accountId, { action: 'timeout_ended', memberId: other.userId })
  })

  node.change(core.setNickname, unlessInTimeout(whoMayName), ({ nickname }, other, who) => {
    // The length counts before the spaces at both ends are cut off. An empty nickname passes, as
    // does one made of spaces, which is stored as an empty one.
    demand(nickname.length <= longestNickname, 'A nickname is at most 32 characters.')
    changeMember(node, other, { nickname: nickname.trim() })
    node.log(other.community.id, who.accountId, { action: 'nick', memberId: other.userId })
  })
}
