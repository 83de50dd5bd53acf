/** Stores an invitation at the home node of the invited person. Pages and bots both use this. */
import type { Value } from '../../../src/core_bridge/wire'
import { blocked, directSeed, type Invitation, invitation, member } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import { leastKnownFirst } from '../../node/profiles'
import { demand } from '../../node/rules'
import { communityIdOf } from '../../node/signatures'
import type { leaveInvitation } from '../../protocol/node_operations'
import { storedBots } from '../bots/bot_rows'
import { bot, botsScope } from '../bots/model'
import { invitationsLastMs } from './model'

const mostInvitations = 100
const mostFromOne = 10
/** Enough to invite a whole group at once. */
const invitationsAMinute = 60
/** The length of the text that names some members of the community. */
const longestPresent = 300

type Details = Omit<Value<typeof leaveInvitation.args>, 'accountId'>

/**
 * Whose limits an invitation counts towards. Bots can invite only members of their community, and all bots of a community share
 * the limits of one person.
 */
const inviterOf = (home: HomeNode, accountId: string, inviterId: string) => {
  const inviter = home.rows.read(botsScope, bot, inviterId)
  if (!inviter) return { name: inviterId, ids: [inviterId] }
  const { communityId } = inviter
  demand(home.communities.find(communityId)?.get(member, accountId) !== undefined, 'not a member')
  return { name: communityId, ids: storedBots(home).idsOf(communityId) }
}

/** Call this within a change of the node. */
export const storeInvitation = (
  home: HomeNode,
  accountId: string,
  inviterId: string,
  { communityId, kind, node, present, serverReads, isWritten }: Details,
) => {
  const { rows, accounts, rates } = home
  const inviter = inviterOf(home, accountId, inviterId)
  const tooMany = 'too many invites and friend requests; wait a minute'
  rates.demand(`${inviter.name} invites`, invitationsAMinute, minuteMs, tooMany)
  demand(accounts.find(accountId) !== undefined, 'There is no such account on that node.')
  // anybody can work out the id of a conversation of two, so only the other one of the two may invite to it
  const isOfTwo = communityId === communityIdOf({ kind: 'direct', seed: directSeed(accountId, inviterId) })
  demand(isOfTwo === (kind === 'direct'), 'not an invite')
  // only members can invite to a community on this node
  const community = home.communities.find(communityId)
  const isHere = community?.about?.kind === 'community' && community.about.keptBy === ''
  demand(!isHere || community.get(member, inviterId) !== undefined, 'not an invite')
  // a blocked inviter gets no error, so they don't learn that they are blocked
  if (rows.read(accountId, blocked, inviterId)) return
  const now = Date.now()
  for (const [id, { until }] of rows.list(accountId, invitation)) {
    if (until < now) rows.remove(accountId, invitation, id)
  }
  const before = rows.read(accountId, invitation, communityId)
  // An invitation to the same community is replaced if the same person names another node, since the community may have moved.
  // It is also replaced if the new inviter is better known to the invited person, because strangers can name any node. Only one
  // person can invite to a conversation of two.
  const isLessKnown = (formerId: string) => leastKnownFirst(rows, accountId, [inviterId, formerId])[0] === formerId
  const isReplaced = (other: Invitation) =>
    other.inviterId === inviterId ? other.node !== node : isOfTwo || isLessKnown(other.inviterId)
  if (before && !isReplaced(before)) return
  const waiting = rows.list(accountId, invitation).filter(([id]) => id !== communityId)
  const fromInviter = waiting.filter(([, other]) => inviter.ids.includes(other.inviterId))
  demand(fromInviter.length < mostFromOne, 'their inbox is full')
  // A full inbox loses an invitation of the least known inviter. Somebody with many accounts can then neither block other
  // people's invitations nor push them out.
  if (waiting.length >= mostInvitations) {
    const inviters = waiting.map(([, other]) => other.inviterId)
    const [leastKnown] = leastKnownFirst(rows, accountId, inviters)
    const [dropped = ''] = waiting.find(([, other]) => other.inviterId === leastKnown) ?? []
    rows.remove(accountId, invitation, dropped)
  }
  const inviterName = accounts.find(inviterId)?.profile.name ?? ''
  const from = { inviterId, inviterName, present: present.slice(0, longestPresent) }
  const stored: Invitation = { kind, node, ...from, until: now + invitationsLastMs, serverReads, isWritten }
  rows.put(accountId, invitation, communityId, stored)
}
