/** Roles, and what they and single members may do in one channel. */
import * as core from '../../../src/core_bridge/core'
import {
  ChannelRight,
  channelRights,
  everyone,
  mayInChannel,
  mayManageChannel,
  permissionBits,
  permissionsOf,
  rankOf,
} from '../../model/community'
import { channelScope } from '../../model/kind'
import { channel, member, type Overwrite, role } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand, managed, noChannel, ownCommunity, refuse } from '../../node/rules'

/** The first role ranks here, each later one below. */
const highestRank = 1000

export const serveRoles = (node: HomeNode) => {
  const { rows, communities } = node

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
}
