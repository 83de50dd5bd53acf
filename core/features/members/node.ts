/** Members, their roles and what they are kept from, the bans and the log. */
import * as core from '../../../src/core_bridge/core'
import {
  ChannelRight,
  channelRights,
  everyone,
  mayActOn,
  mayInChannel,
  mayManageChannel,
  mayReadLog,
  permissionBits,
  permissionsOf,
  rankOf,
} from '../../model/community'
import {
  about,
  ban,
  channel,
  channelScope,
  type LogEntry,
  logEntry,
  type Member,
  member,
  type Overwrite,
  profile,
  role,
} from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { officeScope } from '../../node/people'
import { checkedName, demand, managed, noChannel, ownCommunity, refuse } from '../../node/rules'

const longestTimeout = 7 * 24 * 3600
/** The first role ranks here, each later one below. */
const highestRank = 1000

export const serveMembers = (node: HomeNode) => {
  const { rows, communities, people } = node

  const changeMember = (communityId: string, userId: string, changes: Partial<Member>) => {
    const known = communities.find(communityId)?.get(member, userId) ?? refuse('not a member')
    rows.put(communityId, member, userId, { ...known, ...changes })
  }

  node.change(core.leaveCommunity, ({ communityId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const leavesOthers = community.all(member).size > 1 && community.about?.kind === 'community'
    if (leavesOthers && community.isOwner(who.accountId)) {
      refuse(
        `You own communities other people are in: ${community.about.name}. Hand each one over to someone, or delete it, first.`,
      )
    }
    people.leave(community, who.accountId)
  })

  node.change(core.removeMember, ({ communityId, userId, banned }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(mayActOn(community, who.accountId, userId, banned ? 'ban' : 'kick'))
    if (banned) rows.put(officeScope(communityId), ban, userId, { by: who.accountId, at: Date.now() })
    people.remove(community, userId)
    node.log(communityId, who.accountId, { action: banned ? 'ban' : 'kick', memberId: userId })
  })

  node.change(core.unban, ({ communityId, userId }, who) => {
    managed(communities, communityId, who, 'ban')
    rows.remove(officeScope(communityId), ban, userId)
    node.log(communityId, who.accountId, { action: 'unban', memberId: userId })
  })

  node.change(core.transferOwnership, ({ communityId, userId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(community.isOwner(who.accountId))
    demand(community.get(member, userId) !== undefined, 'not a member')
    if (community.about) rows.put(communityId, about, communityId, { ...community.about, ownerId: userId })
    node.log(communityId, who.accountId, { action: 'owner', memberId: userId })
  })

  node.change(core.setTimeout, ({ communityId, userId, seconds, reason }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(mayActOn(community, who.accountId, userId, 'kick'), "You can't put this member in a timeout.")
    demand(seconds > 0 && seconds <= longestTimeout, 'A timeout is at most 7 days.')
    demand(reason.length <= 200, 'A reason is at most 200 characters.')
    changeMember(communityId, userId, { timeoutUntil: Date.now() + seconds * 1000, timeoutReason: reason })
    node.log(communityId, who.accountId, { action: 'timeout', memberId: userId, number: seconds })
  })

  node.change(core.endTimeout, ({ communityId, userId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(mayActOn(community, who.accountId, userId, 'kick'), "You can't end this member's timeout.")
    changeMember(communityId, userId, { timeoutUntil: 0, timeoutReason: '' })
    node.log(communityId, who.accountId, { action: 'timeout_ended', memberId: userId })
  })

  node.change(core.setNickname, ({ communityId, userId, nickname }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const allowed = userId === who.accountId || mayActOn(community, who.accountId, userId, 'manageRoles')
    demand(allowed, "You can't change this member's nickname.")
    demand(nickname.length <= 32, 'A nickname is at most 32 characters.')
    changeMember(communityId, userId, { nickname: nickname.trim() })
    node.log(communityId, who.accountId, { action: 'nick', memberId: userId })
  })

  node.change(core.saveRole, ({ communityId, roleId, name, perms, color }, who) => {
    const community = managed(communities, communityId, who, 'manageRoles')
    const ownRank = rankOf(community, who.accountId)
    const all = [...community.all(role)]
    const known = roleId === undefined ? undefined : community.get(role, String(roleId))
    demand(roleId === undefined || known !== undefined, 'That role no longer exists.')
    const rank = known?.rank ?? Math.min(highestRank + 1, ...all.map(([, each]) => each.rank || highestRank + 1)) - 1
    demand(
      rank < ownRank && (known !== undefined || rank > 0),
      known ? undefined : 'There is no room below your own role for a new one.',
    )
    const permissions = permissionBits(perms)
    const given = permissions & ~(known?.permissions ?? 0)
    demand((given & ~permissionsOf(community, who.accountId)) === 0)
    demand((given & permissionBits({ manageBots: true })) === 0 || community.isOwner(who.accountId))
    const id = roleId ?? Math.max(...all.map(([each]) => Number(each))) + 1
    const isEveryone = id === everyone
    rows.put(communityId, role, String(id), {
      name: isEveryone ? 'everyone' : checkedName(name, 64, 'Role names are 1 to 64 characters.'),
      rank,
      permissions,
      color: isEveryone ? undefined : color,
    })
    node.log(communityId, who.accountId, { action: known ? 'role_changed' : 'role_created', role: String(id) })
    return id
  })

  node.change(core.setMemberRole, ({ communityId, userId, roleId, given }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const known = community.get(role, String(roleId)) ?? refuse('That role no longer exists.')
    demand(roleId !== everyone, 'bad role id')
    demand(mayActOn(community, who.accountId, userId, 'manageRoles') && known.rank < rankOf(community, who.accountId))
    const others = (community.get(member, userId)?.roleIds ?? []).filter((id) => id !== roleId)
    changeMember(communityId, userId, { roleIds: given ? [...others, roleId] : others })
    node.log(communityId, who.accountId, {
      action: given ? 'role_given' : 'role_taken',
      memberId: userId,
      role: String(roleId),
    })
  })

  node.change(core.setChannelOverwrite, ({ communityId, channelId, kind, targetId, allow, deny }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const place = community.get(channel, channelId)
    if (!place || !mayInChannel(community, channelId, who.accountId, ChannelRight.view)) return refuse(noChannel)
    demand(mayManageChannel(community, channelId, who.accountId))
    demand(kind === 'role' || kind === 'member', 'bad overwrite kind')
    const known = kind === 'role' ? community.get(role, targetId) : community.get(member, targetId)
    const isGone = kind === 'role' ? 'That role no longer exists.' : 'not a member'
    // what is left of somebody who has gone can only be taken away
    demand(known !== undefined || (allow | deny) === 0, isGone)
    const rank = kind === 'role' ? (community.get(role, targetId)?.rank ?? 0) : rankOf(community, targetId)
    demand(rank < rankOf(community, who.accountId))
    const is = (overwrite: Overwrite) => overwrite.kind === kind && overwrite.targetId === targetId
    const before = place.overwrites.find(is) ?? { allow: 0, deny: 0 }
    const touched = (before.allow ^ allow) | (before.deny ^ deny)
    demand((touched & ~channelRights(community, channelId, who.accountId)) === 0)
    const others = place.overwrites.filter((overwrite) => !is(overwrite))
    const overwrites = allow || deny ? [...others, { kind, targetId, allow, deny: deny & ~allow }] : others
    rows.put(channelScope(communityId, channelId), channel, channelId, { ...place, overwrites })
    node.log(communityId, who.accountId, { action: 'overwrite', channelId })
  })

  /** A person's name as the community knows it. */
  const nameOf = (communityId: string, userId: string) => {
    const community = communities.find(communityId)
    return community?.get(member, userId)?.nickname || community?.get(profile, userId)?.profile.name || userId
  }

  node.ask(core.bans, ({ communityId }, who) => {
    managed(communities, communityId, who, 'ban')
    return rows.list(officeScope(communityId), ban).map(([memberId, { by, at }]) => ({
      memberId,
      name: nameOf(communityId, memberId),
      bannedBy: nameOf(communityId, by),
      bannedAt: at,
    }))
  })

  node.ask(core.moderationLog, ({ communityId, offset, pageSize }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demand(mayReadLog(community, who.accountId))
    const sees = ({ channelId }: LogEntry) =>
      channelId === '' || mayInChannel(community, channelId, who.accountId, ChannelRight.view)
    const most = Math.min(pageSize, 100)
    const entries: LogEntry[] = []
    let passed = 0
    for (const entry of rows.newestFirst(officeScope(communityId), logEntry)) {
      if (entries.length > most) break
      if (sees(entry) && passed++ >= offset) entries.push(entry)
    }
    return {
      entries: entries.slice(0, most).map((entry) => logView(entry, communityId)),
      more: entries.length > most,
    }
  })

  const logView = (entry: LogEntry, communityId: string) => {
    const community = communities.find(communityId)
    const { action, actorId, memberId, channelId, number, at } = entry
    return {
      action,
      actor: nameOf(communityId, actorId),
      member: memberId && nameOf(communityId, memberId),
      channel: community?.get(channel, channelId)?.name ?? '',
      role: action === 'channel_kind' ? entry.role : (community?.get(role, entry.role)?.name ?? ''),
      number,
      at,
    }
  }
}
