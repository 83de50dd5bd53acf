/** Members and roles of a community as the application shows them. */
import type { MemberView, ModerationView } from '../../../src/core_bridge/core'
import {
  type Community,
  isPlain,
  may,
  mayActOn,
  mayChangeRole,
  mayGiveTo,
  permissionsOf,
  permissionsOnlyThrough,
  permsOf,
} from '../../model/community'
import { nameIn } from '../../model/names'
import { member, role } from '../../model/rows'
import { colorIn, rolesOf } from '../../page/records/people'
import type { Session } from '../../page/session'
import { silenced } from '../voice/model'

export const memberViews = (session: Session, community: Community): readonly MemberView[] => {
  const { me } = session
  const roles = may(community, me, 'manageRoles') ? [...community.all(role).keys()] : []
  return [...community.all(member)]
    .map(([userId, { roleIds, timeoutUntil, botKind }]) => {
      const mayDo = (permission: Parameters<typeof may>[2]) => mayActOn(community, me, userId, permission)
      // a conversation of two shows no owner
      const isOwner = community.isOwner(userId) && community.about?.kind !== 'direct'
      const isPerson = botKind === ''
      const theirRoles = rolesOf(community, userId)
      return {
        userId,
        name: nameIn(community, userId),
        // The application lists owners under a translated heading. For other members the first role that moderates or manages
        // is named, else their first one.
        rankLabel: isOwner ? 'Owner' : ((theirRoles.find((one) => !isPlain(one)) ?? theirRoles[0])?.name ?? ''),
        rankHidden: isOwner,
        roleIds,
        isSelf: userId === me,
        nameColor: colorIn(community, userId),
        canKick: mayDo('kick'),
        canTimeout: mayDo('kick'),
        canBan: mayDo('ban'),
        canEditRoles: roles.some((roleId) => mayGiveTo(community, me, userId, roleId)),
        canMakeOwner: isPerson && userId !== me && community.isOwner(me) && community.about?.kind === 'community',
        botKind,
        timeoutUntil: session.toPageTime(community.id, timeoutUntil),
        canMove: mayDo('moveMembers'),
        canMute: isPerson && mayDo('muteMembers'),
        canDeafen: isPerson && mayDo('deafenMembers'),
        serverMuted: community.get(silenced, userId)?.muted ?? false,
        serverDeafened: community.get(silenced, userId)?.deafened ?? false,
      }
    })
    .sort((a, b) => a.name.localeCompare(b.name))
}

/** The community's roles, and what the user may do with them. `canGive` refers to the member `userId`. */
export const moderationView = ({ me }: Session, community: Community, userId = ''): ModerationView => {
  const roles = [...community.all(role)].sort(([, a], [, b]) => b.rank - a.rank)
  return {
    isOwner: community.isOwner(me),
    perms: permsOf(permissionsOf(community, me)),
    roles: roles.map(([id, row]) => ({
      roleId: Number(id),
      name: row.name,
      perms: permsOf(row.permissions),
      color: row.color,
      editable: mayChangeRole(community, me, row),
      canGive: mayGiveTo(community, me, userId, id),
      reliedOn: permsOf(permissionsOnlyThrough(community, me, Number(id))),
    })),
  }
}
