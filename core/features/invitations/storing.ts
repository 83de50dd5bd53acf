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
const longestPresent = 300

type Left = Omit<Value<typeof leaveInvitation.args>, 'accountId'>

/**
 * Whose limits an invitation counts towards. Bots can invite only members of their community, and all bots of a community share
 * the limits of one person.
 */
const inviterOf = (home: HomeNode, accountId: string, inviterId: string) => {
  const known = home.rows.read(botsScope, bot, inviterId)
  if (!known) return { name: inviterId, ids: [inviterId] }
  const { communityId } = known
  demand(home.communities.find(communityId)?.get(member, accountId) !== undefined, 'not a member')
  return { name: communityId, ids: storedBots(home).idsOf(communityId) }
}

/** Call this within a change of the node. */
export const storeInvitation = (
  home: HomeNode,
  accountId: string,
  inviterId: string,
  { communityId, kind, node, present, serverReads }: Left,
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
  const known = home.communities.find(communityId)
  const isHere = known?.about?.kind === 'community' && known.about.keptBy === ''
  demand(!isHere || known.get(member, inviterId) !== undefined, 'not an invite')
  // a blocked inviter gets no error, so they don't learn that they are blocked
  if (rows.read(accountId, blocked, inviterId)) return
  const now = Date.now()
  for (const [id, { until }] of rows.list(accountId, invitation)) {
    if (until < now) rows.remove(accountId, invitation, id)
  }
  const before = rows.read(accountId, invitation, communityId)
  // One that waits is replaced if the same person names another node, since the community may have moved, or if somebody better
  // known invites to the same place: anybody may have left the first, with any node. Only one person can invite to a
  // conversation of two.
  const isBetterKnown = (than: string) => leastKnownFirst(rows, accountId, [inviterId, than])[0] === than
  if (before && (before.inviterId === inviterId ? before.node === node : !isOfTwo && !isBetterKnown(before.inviterId)))
    return
  const waiting = rows.list(accountId, invitation).filter(([id]) => id !== communityId)
  const own = waiting.filter(([, known]) => inviter.ids.includes(known.inviterId))
  demand(own.length < mostFromOne, 'their inbox is full')
  // A full inbox loses an invitation of the least known inviter. Somebody with many accounts can then neither block other
  // people's invitations nor push them out.
  if (waiting.length >= mostInvitations) {
    const inviters = waiting.map(([, known]) => known.inviterId)
    const [leastKnown] = leastKnownFirst(rows, accountId, inviters)
    const [least = ''] = waiting.find(([, known]) => known.inviterId === leastKnown) ?? []
    rows.remove(accountId, invitation, least)
  }
  const inviterName = accounts.find(inviterId)?.profile.name ?? ''
  const from = { inviterId, inviterName, present: present.slice(0, longestPresent) }
  const left: Invitation = { kind, node, ...from, until: now + invitationsLastMs, serverReads }
  rows.put(accountId, invitation, communityId, left)
}
