/** Serves changes of roles, and of what roles and single members may do in one channel. */
import {
  channelRights,
  everyone,
  lostThrough,
  mayChangeRole,
  mayOverwrite,
  overwriteFor,
  permissionBits,
  permissionsOf,
  permissionsOnlyThrough,
  rankOf,
  withOverwrite,
} from '../../model/community'
import { channel, member, role } from '../../model/rows'
import { unlessInTimeout, whoManagesChannel, whoMay } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand } from '../../node/rules'
import { changeOverwrite, changeRole, mergedBits } from './model'

/** The first role ranks here, each later one below. */
const highestRank = 1000
/** Of one channel, in whose row they all are: a community with a much larger row couldn't move to another node. */
const mostOverwrites = 1000
const noRoom = 'There is no room below your own role for a new one.'
const wouldLoseIt = "You can't take away what you'd lose too and couldn't get back."

export const serveRoles = (node: HomeNode) => {
  const { rows } = node
  const whoManages = unlessInTimeout(whoMay('manageRoles'))

  node.change(changeRole, whoManages, ({ roleId, before, after }, { community }, who) => {
    const all = [...community.all(role)]
    const existing = roleId === undefined ? undefined : community.get(role, String(roleId))
    demand(roleId === undefined || existing !== undefined, 'That role no longer exists.')
    demand(!existing || mayChangeRole(community, who.accountId, existing))
    // everyone's role has rank 0 and doesn't count
    const ranks = all.flatMap(([, each]) => each.rank || [])
    const belowAll = Math.min(highestRank + 1, ...ranks) - 1
    const present = existing ?? { name: '', permissions: 0, color: undefined }
    const permissions = mergedBits(present.permissions, before.permissions, after.permissions)
    const given = permissions & ~present.permissions
    const taken = present.permissions & ~permissions
    demand((given & ~permissionsOf(community, who.accountId)) === 0)
    demand((given & permissionBits({ manageBots: true })) === 0 || community.isOwner(who.accountId))
    // Not simply the next number: a restored node would give the id of a role that it has forgotten, and pages that repeat
    // what they took from that role would take it from the new one.
    const id = roleId ?? Math.max(Math.floor(Date.now() / 1000), ...all.map(([each]) => Number(each) + 1))
    demand((taken & permissionsOnlyThrough(community, who.accountId, id)) === 0, wouldLoseIt)
    // with new permissions a role may begin to rank above the user's own: it then gets the lowest rank
    const keepsPlace = existing !== undefined && mayChangeRole(community, who.accountId, { ...existing, permissions })
    const rank = keepsPlace ? existing.rank : belowAll
    demand(keepsPlace || (rank > 0 && rank < rankOf(community, who.accountId)), noRoom)
    const name = existing && after.name === before.name ? existing.name : after.name
    const color = after.color === before.color ? present.color : after.color
    const isEveryone = id === everyone
    rows.put(community.id, role, String(id), {
      name: isEveryone ? 'everyone' : checkedName(name, 64, 'Role names are 1 to 64 characters.'),
      rank,
      permissions,
      color: isEveryone || color === undefined ? undefined : color & 0xffffff,
    })
    node.log(community.id, who.accountId, { action: existing ? 'role_changed' : 'role_created', role: String(id) })
    return id
  })

  node.change(changeOverwrite, whoManagesChannel, ({ kind, targetId, before, after }, seen, who) => {
    const { community, channelId, row, scope } = seen
    const target = kind === 'role' ? community.get(role, targetId) : community.get(member, targetId)
    const refusal = kind === 'role' ? 'That role no longer exists.' : 'not a member'
    // overwrites of a role or member that no longer exists can only be removed
    demand(target !== undefined || (after.allow | after.deny) === 0, refusal)
    demand(mayOverwrite(community, who.accountId, { kind, targetId }))
    const present = overwriteFor(row, { kind, targetId })
    const allow = mergedBits(present.allow, before.allow, after.allow)
    const deny = mergedBits(present.deny, before.deny, after.deny) & ~allow
    const touched = (present.allow ^ allow) | (present.deny ^ deny)
    demand((touched & ~channelRights(community, channelId, who.accountId)) === 0)
    const changed = withOverwrite(row, { kind, targetId, allow, deny })
    demand(changed.overwrites.length <= Math.max(row.overwrites.length, mostOverwrites), 'too large')
    demand(lostThrough(community, channelId, who.accountId, changed) === 0, wouldLoseIt)
    rows.put(scope, channel, channelId, changed)
    node.log(community.id, who.accountId, { action: 'overwrite', channelId })
  })
}
