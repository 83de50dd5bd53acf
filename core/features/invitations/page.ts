/** Joins communities and conversations on any node, by links and invitations, and invites people. */

import * as core from '../../../src/core_bridge/core'
import { CoreError, isRefusal, type Refusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { directPair } from '../../model/community'
import { isId, randomId } from '../../model/ids'
import { shownName } from '../../model/names'
import type { Invitation } from '../../model/rows'
import { nodeAddress } from '../../page/connections'
import { isTemporary } from '../../page/delivery_queue'
import { forwardToCommunity } from '../../page/forward'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { communityMoved, followLink } from '../../protocol/moving_operations'
import {
  dropInvitation,
  invite,
  joinByCode,
  joinInvited,
  startDirect,
  startGroup,
} from '../../protocol/node_operations'
import { groupNames } from '../conversations/group_name'
import { openShortLink } from '../discovery/model'
import { acquaintance, atAddress, personAt } from '../people/finding'
import { newestOf } from '../people/newest'
import {
  areAloneAtTwoNodes,
  listenForMovedConversations,
  meetAtOneNode,
  nodeForNewConversation,
  openDirect,
} from './direct'
import { communityDeleted } from './model'
import { invitationsOf, queuedInvitations, sendInvitation } from './telling'

const longestGroupName = 100

/** The communities of invitations, in the order in which they were first listed. */
const listedIn = part((_session: Session) => new Set<string>())

/**
 * The number by which the application names an invitation. It mustn't follow from the community's id: others could find an id
 * with the same number, and hide the invitation behind theirs.
 */
const numberOf = (session: Session, communityId: string) => {
  const listed = listedIn(session)
  listed.add(communityId)
  return [...listed].indexOf(communityId)
}

const mostMoves = 10

/** Refusals after which people may try again with the same invitation. */
const closedForNow: readonly Refusal[] = [
  "this community isn't taking new members right now; try again later",
  'too many changes; wait a moment',
  communityMoved,
]

export const listenForInvitations = (session: Session) => {
  queuedInvitations(session) // begins to send what is still queued
  listenForMovedConversations(session)
  session.outbox.inviteBack = async (conversationId, userId) => {
    const { node } = session.community(conversationId)
    const person = acquaintance(session, userId)
    // send the invitation first: if the person has no account any more this fails, and the conversation doesn't wait for them
    if (!person.isBot) await sendInvitation(person, session, conversationId, 'direct', node.copy.address)
    await node.change(startDirect, { person: person.known })
  }
}

/** Reads an invite link: the node's address and the code. A short link has a name instead, and its node returns the code. */
const readLink = async (typed: string, session: Session) => {
  const text = typed.trim()
  const whole = text.includes('://') ? text : `https://${text}`
  const link = URL.canParse(whole) ? new URL(whole) : undefined
  const [, name] = /^\/join(?:\/([\w-]+)\/?)?$/.exec(link?.pathname ?? '') ?? []
  if (name) {
    const node = await session.addNode(nodeAddress(link?.origin ?? ''))
    return { address: node.copy.address, code: await node.ask(openShortLink, { name }) }
  }
  if (!link?.pathname.endsWith('/join')) throw new CoreError("That isn't a Velwyn invite link.")
  const code = link.hash.slice(1)
  if (!isId(code)) throw new CoreError('This invite link is damaged.')
  return { address: nodeAddress(link.origin), code }
}

/** Finds the node where a link works now: the community may have moved several times since the link was made. */
const nodeOfLink = async (session: Session, first: string, code: string) => {
  let node = await session.addNode(first)
  for (let moves = 0; moves < mostMoves; moves++) {
    const address = await node.ask(followLink, { code })
    if (address === '') break
    node = await session.addNode(nodeAddress(address))
  }
  return node
}

/**
 * Follows a community to its new node, which the owner's page has named in an invitation after the move. Nobody has signed that,
 * so this fails while the former node answers: then only its own word counts.
 */
const followMove = async (session: Session, communityId: string, { node, inviterId }: Invitation) => {
  const { node: from, community } = session.community(communityId)
  const address = nodeAddress(node)
  // the owner's own devices know it already
  if (address === from.copy.address || !community.isOwner(inviterId) || inviterId === session.me) return
  const formerAnswers = await from.sync.caughtUp().then(
    () => true,
    () => false,
  )
  if (formerAnswers) throw new CoreError('community exists')
  await session.movedCommunities.follow(from, communityId, address)
}

/**
 * Fails if a community isn't what the invitation said. The id of a conversation of two follows from the two people: if somebody
 * else could lead the account into it as something else, the two could no longer reach each other.
 */
const checkIsInvited = async (
  { copy, sync }: NodeClient,
  communityId: string,
  { kind, inviterId }: Pick<Invitation, 'kind' | 'inviterId'>,
) => {
  const find = () => copy.communities.get(communityId)
  if (!find()?.about) await sync.caughtUp()
  const community = find()
  if (community?.about?.kind === kind && (kind !== 'direct' || directPair(community).includes(inviterId))) return
  throw new CoreError('not an invite')
}

export const serveInvitations = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.createInvite)

  table.serve(core.checkInvites, (_args, session) => {
    const views = invitationsOf(session).flatMap(({ storedAt, communityId, invitation }) => {
      const { kind, node, inviterId, present, until, serverReads } = invitation
      const inviterName = shownName(invitation.inviterName, inviterId)
      if (until < session.now(communityId) || session.isBlocked(inviterId)) return []
      // if the page joined by itself, others would see that an invisible person is there
      const mustAsk = session.isInvisible && areAloneAtTwoNodes(session, communityId, invitation)
      if (session.nodeOf(communityId) && !mustAsk) {
        // The account is in the community already. The invitation may still name the node where it is now.
        const follow = kind === 'community' ? followMove : meetAtOneNode
        follow(session, communityId, invitation)
          .then(() => storedAt.change(dropInvitation, { communityId }))
          .catch(() => {})
        return []
      }
      return {
        id: numberOf(session, communityId),
        inviterId,
        inviterName,
        serverAddress: node,
        kind,
        present,
        until,
        serverReads,
      }
    })
    // after the account has moved, its former home node may have the same invitation
    return views.filter(({ id }, i) => views.findIndex((view) => view.id === id) === i)
  })

  table.serve(core.joinInvite, async ({ inviteId }, session) => {
    const invitations = invitationsOf(session).filter(({ communityId }) => numberOf(session, communityId) === inviteId)
    const [first] = invitations
    if (!first) throw new CoreError(`no invite ${inviteId}`)
    const { communityId, invitation } = first
    // if a node is offline its invitation stays, and is dropped when invitations are listed again
    const drop = () =>
      Promise.allSettled(invitations.map(({ storedAt }) => storedAt.change(dropInvitation, { communityId })))
    if (areAloneAtTwoNodes(session, communityId, invitation)) {
      await meetAtOneNode(session, communityId, invitation)
      await drop()
      return communityId
    }
    const joinAt = (node: NodeClient) =>
      session.keepers.join(node, communityId, async () => {
        await node.change(joinInvited, { communityId })
        await checkIsInvited(node, communityId, invitation)
      })
    const named = await session.addNode(invitation.node)
    try {
      await joinAt(named).catch(async (error) => {
        if (!isRefusal(error, communityMoved)) throw error
        const keeper = await session.movedCommunities.keeperOf(named.copy.address, communityId)
        await joinAt(await session.addNode(keeper))
      })
    } catch (error) {
      const isForNow = isTemporary(error) || closedForNow.some((refusal) => isRefusal(error, refusal))
      // the node has refused for good: the invitation is of no more use
      if (!isForNow) await drop()
      // a conversation ends when all have left it, so the text about its owner doesn't fit
      if (invitation.kind !== 'community' && isRefusal(error, communityDeleted))
        throw new CoreError('the invite has expired')
      throw error
    }
    drop()
    // get the newest profiles first, so that no message is encrypted for a device that was removed
    await session.waitBriefly(communityId, newestOf(session).bringNewest(session.community(communityId)))
    return communityId
  })

  table.serve(core.joinLink, async ({ joinAddress }, session) => {
    const { address, code } = await readLink(joinAddress, session)
    const node = await nodeOfLink(session, address, code)
    const communityId = await node.change(joinByCode, { code })
    await session.keepers.join(node, communityId, () =>
      checkIsInvited(node, communityId, { kind: 'community', inviterId: '' }),
    )
    return communityId
  })

  table.serve(core.invitePerson, async ({ communityId, userId, serverAddress }, session) => {
    const { community } = session.community(communityId)
    const node = session.keeper(communityId)
    const person = await personAt(session, userId, serverAddress)
    if (isOnThisMachine(node.copy.address) && !isOnThisMachine(person.known.profile.homeServer)) {
      throw new CoreError(
        'The community is on this computer. People elsewhere can join once it has moved to another node.',
      )
    }
    await node.change(invite, { communityId, person: person.known })
    await sendInvitation(person, session, communityId, community.about?.kind ?? 'community', node.copy.address)
  })

  table.serve(core.messageMember, ({ userId }, session) => openDirect(session, acquaintance(session, userId)))

  table.serve(core.messagePeer, async ({ userId }, session) => {
    const isAddress = userId.includes('::')
    return openDirect(session, isAddress ? await atAddress(session, userId) : acquaintance(session, userId))
  })

  table.serve(core.startConversation, async ({ addresses, name }, session) => {
    const people = await Promise.all(addresses.map((address) => atAddress(session, address)))
    const [only] = people
    if (!only) throw new CoreError('no address')
    if (people.some(({ id }) => id === session.me)) throw new CoreError("That's you.")
    if (people.length === 1 && name.trim() === '') return openDirect(session, only)
    const node = await nodeForNewConversation(session, people)
    const group = { attempt: randomId(), people: people.map(({ known }) => known) }
    const conversationId = await node.change(startGroup, group)
    await session.keepers.begin(node, conversationId)
    if (name.trim() !== '')
      await groupNames(session).begin(node, conversationId, name.trim().slice(0, longestGroupName))
    await Promise.all(
      people.map((person) => sendInvitation(person, session, conversationId, 'group', node.copy.address)),
    )
    return { conversationId }
  })
}
