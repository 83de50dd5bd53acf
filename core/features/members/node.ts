/** Members: who leaves, who is removed, named or kept silent, and whose the community is. */
import * as core from '../../../src/core_bridge/core'
import { mayActOn } from '../../model/community'
import { about, member } from '../../model/rows'
import { dayMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import { demand, demandVoice, ownCommunity, refuse } from '../../node/rules'
import { ownerOf } from '../../node/signatures'
import { handOver } from '../../protocol/moving_operations'
import { changeMember, giveRole, removeMember, timeOut } from './actions'
import { longestNickname } from './model'

const handoversADay = 10

export const serveMembers = (node: HomeNode) => {
  const { rows, communities, people, accounts, rates } = node

  node.remove(core.leaveCommunity, ({ communityId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const leavesOthers = community.all(member).size > 1 && community.about?.kind === 'community'
    if (leavesOthers && community.isOwner(who.accountId)) {
      refuse(
        `You own communities other people are in: ${community.about.name}. Hand each one over to someone, or delete it, first.`,
      )
    }
    people.leave(community, who.accountId)
  })

  node.remove(core.removeMember, (args, who) => removeMember(node, args, who))
  node.change(core.setTimeout, (args, who) => timeOut(node, args, who))
  node.change(core.setMemberRole, (args, who) => giveRole(node, args, who))

  node.change(handOver, ({ communityId, userId, signature }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(community.isOwner(who.accountId))
    // a bot could never hand it on
    demand(community.get(member, userId)?.botKind === '', 'not a member')
    // it takes all of them along, and nodes read only so many: whoever has it last could never move it
    rates.demand(`${communityId} is handed over`, handoversADay, dayMs, 'too many changes; wait a moment')
    const known = community.about ?? refuse('unknown community')
    const handovers = [...known.handovers, { to: userId, device: who.deviceId, signature }]
    const changed = { ...known, ownerId: userId, handovers }
    // other nodes would never believe it
    demand(ownerOf(communityId, changed, (id) => accounts.find(id)) === userId)
    rows.put(communityId, about, communityId, changed)
    node.log(communityId, who.accountId, { action: 'owner', memberId: userId })
  })

  node.change(core.endTimeout, ({ communityId, userId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(mayActOn(community, who.accountId, userId, 'kick'), "You can't end this member's timeout.")
    changeMember(node, { communityId, userId }, { timeoutUntil: 0, timeoutReason: '' })
    node.log(communityId, who.accountId, { action: 'timeout_ended', memberId: userId })
  })

  node.change(core.setNickname, ({ communityId, userId, nickname }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const allowed = userId === who.accountId || mayActOn(community, who.accountId, userId, 'manageRoles')
    demand(allowed, "You can't change this member's nickname.")
    demandVoice(community, who)
    demand(nickname.length <= longestNickname, 'A nickname is at most 32 characters.')
    changeMember(node, { communityId, userId }, { nickname: nickname.trim() })
    node.log(communityId, who.accountId, { action: 'nick', memberId: userId })
  })
}
