/** Members and roles of a community as the application shows them. */
import type { MemberView, ModerationView } from '../../../src/core_bridge/core'
import { type Community, may, mayActOn, onlyThrough, permissionsOf, permsOf, rankOf } from '../../model/community'
import { member, role } from '../../model/rows'
import { colorIn, nameIn, rolesOf } from '../../page/records/people'
import type { Session } from '../../page/session'
import { silenced } from '../voice/model'

export const memberViews = (session: Session, community: Community): readonly MemberView[] =>
  [...community.all(member)]
    .map(([userId, { roleIds, timeoutUntil, botKind }]) => {
      const { me } = session
      const mayDo = (permission: Parameters<typeof may>[2]) => mayActOn(community, me, userId, permission)
      // two people who talk to each other are equals
      const isOwner = community.isOwner(userId) && community.about?.kind !== 'direct'
      const isPerson = botKind === ''
      return {
        userId,
        name: nameIn(community, userId),
        // the section above the owner says it in the person's language
        rankLabel: isOwner ? 'Owner' : (rolesOf(community, userId)[0]?.name ?? ''),
        roleIds,
        rankHidden: isOwner,
        isSelf: userId === me,
        nameColor: colorIn(community, userId),
        canKick: mayDo('kick'),
        canBan: mayDo('ban'),
        canEditRoles: mayDo('manageRoles'),
        canMakeOwner: isPerson && userId !== me && community.isOwner(me) && community.about?.kind === 'community',
        botKind,
        canTimeout: mayDo('kick'),
        timeoutUntil: session.shownTime(community.id, timeoutUntil),
        canMove: mayDo('moveMembers'),
        canMute: isPerson && mayDo('muteMembers'),
        canDeafen: isPerson && mayDo('deafenMembers'),
        serverMuted: community.get(silenced, userId)?.muted ?? false,
        serverDeafened: community.get(silenced, userId)?.deafened ?? false,
      }
    })
    .sort((a, b) => a.name.localeCompare(b.name))

export const moderationView = ({ me }: Session, community: Community): ModerationView => {
  const mayManage = may(community, me, 'manageRoles')
  const ownRank = rankOf(community, me)
  const roles = [...community.all(role)].sort(([, a], [, b]) => b.rank - a.rank)
  return {
    isOwner: community.isOwner(me),
    perms: permsOf(permissionsOf(community, me)),
    roles: roles.map(([id, { name, rank, permissions, color }]) => {
      const below = mayManage && rank < ownRank
      return {
        roleId: Number(id),
        name,
        perms: permsOf(permissions),
        color,
        editable: below,
        canGive: below && rank > 0,
        reliedOn: permsOf(onlyThrough(community, me, Number(id))),
      }
    }),
  }
}
