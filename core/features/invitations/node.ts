/** Serves invite links, and invitations, which are stored at the home node of the invited person. */

import * as core from '../../../src/core_bridge/core'
import { isId } from '../../model/ids'
import { linksScope } from '../../model/kind'
import { newLinkCode } from '../../model/protection'
import { communityKeeper, type InviteLink, invitation, invited, inviteLink, member, otherNode } from '../../model/rows'
import { dayMs } from '../../model/times'
import { anybody, evenStrangers, whoMay } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { limitInvitations } from '../../node/rates'
import { demand, refuse } from '../../node/rules'
import { communityMoved } from '../../protocol/moving_operations'
import { dropInvitation, invite, joinByCode, joinInvited, leaveInvitation } from '../../protocol/node_operations'
import { letIn, openedBy } from './joining'
import { communityDeleted, longestAddress } from './model'
import { storeInvitation } from './storing'

/** How many nodes an account can use. */
const mostNodes = 200
/** How many communities an account can be in, conversations included. */
const mostCommunities = 10_000
const linksADay = 20
const longestLinkDays = 365
/** Of one community. All links move with it, and nodes accept only so many: with too many it could never move. */
const mostLinks = 5000

/** The links that make room for a new one: the oldest ones of those who have made the most. */
const surplusOf = (links: readonly (readonly [code: string, link: InviteLink])[]) => {
  const newerOfMaker = new Map<string, number>()
  const ranked = links.toReversed().map(([code, { by }]) => {
    const newer = newerOfMaker.get(by) ?? 0
    newerOfMaker.set(by, newer + 1)
    return { code, newer }
  })
  const dispensableFirst = ranked.reverse().sort((one, other) => other.newer - one.newer)
  return dispensableFirst.slice(0, Math.max(0, links.length + 1 - mostLinks)).map(({ code }) => code)
}

export const serveInvitations = (node: HomeNode) => {
  const { rows, people, rates } = node

  node.change(core.createInvite, whoMay('invite'), ({ validDays }, { community }, who) => {
    const communityId = community.id
    demand(community.about?.kind === 'community')
    demand(validDays > 0 && validDays <= longestLinkDays, 'Choose at most 365 days.')
    const tooMany = 'you can make 20 invite links a day; try again tomorrow'
    rates.demand(`${who.accountId} links to ${communityId}`, linksADay, dayMs, tooMany)
    const links = people.links.of(communityId)
    const isOver = ([, { until }]: (typeof links)[number]) => until < Date.now()
    const surplus = surplusOf(links.filter((link) => !isOver(link) && !link[1].isPublic))
    for (const former of [...links.filter(isOver).map(([former]) => former), ...surplus])
      rows.remove(linksScope, inviteLink, former)
    const code = newLinkCode(communityId)
    rows.put(linksScope, inviteLink, code, {
      communityId,
      by: who.accountId,
      until: Date.now() + validDays * dayMs,
      movedTo: '',
      isPublic: false,
    })
    return `${node.address}/join#${code}`
  })

  node.change(joinByCode, anybody, ({ code }, who) => {
    const community = openedBy(node, code) ?? refuse("this invite link doesn't exist or has expired")
    letIn(node, community, who, code)
    return community.id
  })

  node.change(invite, whoMay('invite'), ({ person }, { community }, who) => {
    const { id, newest } = node.profiles.open(person)
    demand(community.about?.kind !== 'direct')
    limitInvitations(rates, who.accountId)
    node.limitProfileMemory(who, person)
    people.invite(community.id, id, newest, who.accountId)
  })

  node.change(joinInvited, evenStrangers, (_args, { communityId, community }, who) => {
    const { accountId } = who
    if (!community) return refuse(node.communities.goneTo(communityId) ? communityMoved : communityDeleted)
    if (people.isActiveIn(community, accountId)) return
    // members who haven't joined at this node since the community moved here may do so too
    demand((community.get(member, accountId) ?? community.get(invited, accountId)) !== undefined)
    letIn(node, community, who)
  })

  // stores an invitation at this node for somebody who has their account here
  node.change(leaveInvitation, evenStrangers, ({ accountId, ...about }, { communityId }, who) => {
    const details = { ...about, communityId }
    demand(isId(communityId) && details.node.length <= longestAddress, 'not an invite')
    storeInvitation(node, accountId, who.accountId, details)
  })

  node.change(dropInvitation, evenStrangers, (_args, { communityId }, { accountId }) =>
    rows.remove(accountId, invitation, communityId),
  )

  node.decisions.accept(communityKeeper, mostCommunities, (communityId, keeper) =>
    demand(
      isId(communityId) &&
        (!keeper || [keeper.node, ...keeper.former].every((address) => address.length <= longestAddress)),
      'bad community',
    ),
  )
  node.decisions.accept(otherNode, mostNodes, (address) => demand(address.length <= longestAddress, 'too large'))
}
