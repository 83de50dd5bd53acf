/** Lets people into a community. */

import { type Community, everyone, may, permsOf } from '../../model/community'
import { linksScope } from '../../model/kind'
import { botAccount, inviteLink, role } from '../../model/rows'
import { hourMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { listing } from '../discovery/model'
import { demandOpenDoors } from '../protection/node'

const joinsAnHour = 20

/** Whether somebody may invite people, or could if they were still a member. */
const mayStillInvite = (community: Community, accountId: string) =>
  may(community, accountId, 'invite') || permsOf(community.get(role, String(everyone))?.permissions ?? 0).invite

/** The community that an invite link leads to; undefined if the link doesn't work now. */
export const openedBy = ({ rows, communities }: HomeNode, code: string) => {
  const link = rows.read(linksScope, inviteLink, code)
  if (!link || link.movedTo || link.until < Date.now()) return undefined
  const community = communities.find(link.communityId)
  // the directory's own link works only while the community is listed there, others while their maker may invite people
  const isOpen = link.isPublic
    ? rows.read(linksScope, listing, link.communityId) !== undefined
    : community && mayStillInvite(community, link.by)
  return isOpen ? community : undefined
}

/**
 * Adds a member. This is limited per hour, since each time all members are told, and get new keys. `code` is that of the invite
 * link, if there is one.
 */
export const letIn = (node: HomeNode, community: Community, who: SignedIn, code?: string) => {
  const { accountId } = who
  // Filters and limits don't apply to bots, so only members who manage bots can add one.
  demand(!node.rows.read(accountId, botAccount, ''))
  demandOpenDoors(community, accountId)
  const tooOften = 'too many changes; wait a moment'
  node.rates.demand(`${accountId} joins ${community.id}`, joinsAnHour, hourMs, tooOften)
  node.limitProfileMemory(who)
  node.people.join(community.id, accountId, code)
}
