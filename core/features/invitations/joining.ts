/** Lets people into a community. */

import type { Community } from '../../model/community'
import { linksScope } from '../../model/kind'
import { botAccount, inviteLink } from '../../model/rows'
import { hourMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { listing } from '../discovery/model'
import { demandOpenDoors } from '../protection/node'

const joinsAnHour = 20

/** The community that an invite link leads to; undefined if the link doesn't work now. */
export const openedBy = ({ rows, communities }: HomeNode, code: string) => {
  const link = rows.read(linksScope, inviteLink, code)
  if (!link || link.movedTo || link.until < Date.now()) return undefined
  // the directory's own links work only while the community is listed there
  const isOpen = !link.isPublic || rows.read(linksScope, listing, link.communityId) !== undefined
  return isOpen ? communities.find(link.communityId) : undefined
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
