/** Ways into communities and conversations: links, and invitations that are left at the home node of the person invited. */

import * as core from '../../../src/core_bridge/core'
import { isId } from '../../model/ids'
import { linksScope } from '../../model/kind'
import { newLinkCode } from '../../model/protection'
import { blocked, enteredAt, invitation, invited, inviteLink, member, otherNode } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { countAsked, dayMs, hourMs, minuteMs } from '../../node/rates'
import { demand, managed, refuse } from '../../node/rules'
import { openProfile } from '../../node/signatures'
import { dropInvitation, invite, joinByCode, joinInvited, leaveInvitation } from '../../protocol/node_operations'
import { listing } from '../discovery/model'
import { demandOpenDoors } from '../protection/node'
import { invitationsLastMs, isGone } from './model'

const invitationKinds = new Set(['community', 'direct', 'group'])
/** That one account deals with. */
const mostNodes = 200
/** That one account is in, conversations included. */
const mostCommunities = 10_000
const linksADay = 20
const longestLinkDays = 365
const mostInvitations = 100
const mostFromOne = 10
/** A group's worth. */
const invitationsAMinute = 60
const joinsAnHour = 20
const longestAddress = 200
const longestPresent = 300

export const serveInvitations = (node: HomeNode) => {
  const { rows, communities, people, accounts, rates } = node

  node.change(core.createInvite, ({ communityId, validDays }, who) => {
    const community = managed(communities, communityId, who, 'invite')
    demand(community.about?.kind === 'community')
    demand(validDays > 0 && validDays <= longestLinkDays, 'Choose at most 365 days.')
    const tooMany = 'you can make 20 invite links a day; try again tomorrow'
    rates.demand(`${who.accountId} links to ${communityId}`, linksADay, dayMs, tooMany)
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

  /** Each time everybody hears of it, and gets new keys. */
  const join = (communityId: string, accountId: string) => {
    const tooOften = 'too many changes; wait a moment'
    rates.demand(`${accountId} joins ${communityId}`, joinsAnHour, hourMs, tooOften)
    people.join(communityId, accountId)
  }

  node.change(joinByCode, ({ code }, { accountId }) => {
    const link = rows.read(linksScope, inviteLink, code)
    const community = link && communities.find(link.communityId)
    const isOpen = !link?.isPublic || rows.read(linksScope, listing, link.communityId) !== undefined
    if (!community || !isOpen || link.movedTo !== '' || link.until < Date.now())
      return refuse("this invite link doesn't exist or has expired")
    demandOpenDoors(community, accountId)
    join(community.id, accountId)
    return community.id
  })

  node.change(invite, ({ communityId, person }, who) => {
    const { id, known } = openProfile(person)
    const community = managed(communities, communityId, who, 'invite')
    demand(community.about?.kind !== 'direct')
    countAsked(rates, who.accountId)
    people.ask(communityId, id, known, who.accountId)
  })

  node.change(joinInvited, ({ communityId }, { accountId }) => {
    const community = communities.find(communityId) ?? refuse(isGone)
    if (community.get(member, accountId)) return
    demand(community.get(invited, accountId) !== undefined)
    demandOpenDoors(community, accountId)
    join(communityId, accountId)
  })

  node.change(leaveInvitation, ({ accountId, communityId, kind, node: address, present }, who) => {
    const isSound = isId(communityId) && invitationKinds.has(kind) && address.length <= longestAddress
    demand(isSound, 'not an invite')
    const tooMany = 'too many invites and friend requests; wait a minute'
    rates.demand(`${who.accountId} invites`, invitationsAMinute, minuteMs, tooMany)
    demand(accounts.find(accountId) !== undefined, 'There is no such account on that node.')
    // who is blocked isn't told
    if (rows.read(accountId, blocked, who.accountId)) return
    const now = Date.now()
    for (const [id, { until }] of rows.list(accountId, invitation)) {
      if (until < now) rows.remove(accountId, invitation, id)
    }
    const waiting = rows.list(accountId, invitation)
    if (waiting.some(([id]) => id === communityId)) return
    const own = waiting.filter(([, { inviterId }]) => inviterId === who.accountId)
    demand(own.length < mostFromOne, 'their inbox is full')
    // nobody fills the box for all others: the oldest goes
    const [oldest] = waiting
    if (oldest && waiting.length >= mostInvitations) rows.remove(accountId, invitation, oldest[0])
    const inviterName = accounts.find(who.accountId)?.profile.name ?? ''
    const from = { inviterId: who.accountId, inviterName, present: present.slice(0, longestPresent) }
    rows.put(accountId, invitation, communityId, { kind, node: address, ...from, until: now + invitationsLastMs })
  })

  node.change(dropInvitation, ({ communityId }, { accountId }) => rows.remove(accountId, invitation, communityId))

  node.decisions.take(enteredAt, mostCommunities, (communityId, entered) =>
    demand(isId(communityId) && (entered?.node.length ?? 0) <= longestAddress, 'bad community'),
  )
  node.decisions.take(otherNode, mostNodes, (address) => demand(address.length <= longestAddress, 'too large'))
}
