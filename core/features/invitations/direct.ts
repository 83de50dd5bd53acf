/**
 * Opens conversations of two people, which the home node of one of them keeps. Takes conversations along when the account moves.
 */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { channelsInOrder, directPair } from '../../model/community'
import { parseScope } from '../../model/kind'
import { channel, communityIdOf, directSeed, type Invitation, invited, member, noAbout } from '../../model/rows'
import { nodeAddress } from '../../page/connections'
import type { NodeClient } from '../../page/node_client'
import type { CommunityPlace, Session } from '../../page/session'
import { joinInvited, startDirect, startGroup } from '../../protocol/node_operations'
import { groupNames } from '../conversations/group_name'
import { acquaintance, type Person } from '../people/finding'
import { invitationsOf, isWritten, sendInvitation } from './telling'

/**
 * The node for a new conversation. People elsewhere can't reach a home node on this computer, so a conversation with them is
 * created at their home node.
 */
export const nodeForNewConversation = async (session: Session, people: readonly Person[]) => {
  const { home } = session
  const elsewhere = people.find(({ known }) => !isOnThisMachine(known.profile.homeServer))
  if (!elsewhere || !isOnThisMachine(home.copy.address)) return home
  return session.addNode(elsewhere.known.profile.homeServer)
}

/**
 * The node of the conversation with one person. If it doesn't exist and the other person hasn't invited to it, it is created at
 * the home node of the one whose id comes first: two people who both open it then get the same one, without an invitation. If
 * that node is offline, it is created at the other one's.
 */
const nodeOfTwo = async (session: Session, person: Person, conversationId: string) => {
  const { id, known, isBot } = person
  const keeper = session.nodeOf(conversationId)
  if (keeper) return keeper
  const waiting = invitationsOf(session).find(
    ({ communityId, invitation }) => communityId === conversationId && invitation.inviterId === id,
  )
  if (waiting) return session.addNode(waiting.invitation.node)
  if (session.me < id && !isBot) return nodeForNewConversation(session, [person])
  const { homeServer } = known.profile
  try {
    await session.account.connections.to(homeServer)
  } catch (error) {
    if (isBot || !(error instanceof ConnectionLost)) throw error
    return session.home
  }
  return session.addNode(homeServer)
}

/**
 * Opens the conversation with a person, and invites them if they haven't joined it. Friends need no invitation: the pages of both
 * open it.
 */
export const openDirect = async (session: Session, person: Person, { invites = true } = {}) => {
  const conversationId = await communityIdOf({ kind: 'direct', seed: directSeed(session.me, person.id) })
  const node = await nodeOfTwo(session, person, conversationId)
  let hasOtherJoined = true
  await session.keepers.begin(node, conversationId, async () => {
    const community = node.copy.communities.get(conversationId)
    const isMember = community?.get(member, session.me) !== undefined
    const isOtherMember = community?.get(member, person.id) !== undefined
    // a person who has left is invited again when something is written to them, a bot at once
    const hasOtherLeft = !isOtherMember && !person.isBot && !community?.get(invited, person.id)
    if (isMember && (isOtherMember || hasOtherLeft)) return
    const opened = await node.change(startDirect, { person: person.known })
    if (opened.conversationId !== conversationId) throw new CoreError('unexpected answer')
    hasOtherJoined = !opened.waits
  })
  if (!hasOtherJoined && invites && !person.isBot)
    await sendInvitation(person, session, conversationId, 'direct', node.copy.address)
  return { conversationId }
}

/**
 * Whether an invitation leads to the account's own conversation with the inviter, but at another node, while the account is alone
 * in the one that it has: one of them has begun it again after leaving, or while the other's node was offline.
 */
export const areAloneAtTwoNodes = (session: Session, conversationId: string, { node, inviterId }: Invitation) => {
  const keeper = session.nodeOf(conversationId)
  const community = keeper?.copy.communities.get(conversationId)
  if (!community || nodeAddress(node) === keeper?.copy.address) return false
  return directPair(community).includes(inviterId) && community.all(member).size === 1
}

/**
 * Brings two people together who are each alone in their conversation, at two nodes. The one in which something was written
 * stays, since it ends when the last person leaves. If both are empty, that of the person whose id comes first stays.
 */
export const meetAtOneNode = async (session: Session, conversationId: string, invitation: Invitation) => {
  if (!areAloneAtTwoNodes(session, conversationId, invitation)) return
  const from = session.community(conversationId)
  const { inviterId, node } = invitation
  if (!(await isWritten(session, conversationId))) {
    if (invitation.isWritten || session.me > inviterId)
      await moveConversation(session, from, await session.addNode(node))
  } else if (!invitation.isWritten) {
    const person = acquaintance(session, inviterId)
    await from.node.change(startDirect, { person: person.known })
    await sendInvitation(person, session, conversationId, 'direct', from.node.copy.address)
  }
}

/** Sends what is queued for the conversation's former channel: at another node the channel has another id. */
const sendInNewChannel = async (session: Session, conversationId: string) => {
  const { community } = session.community(conversationId)
  const [channelId] = channelsInOrder(community).find(([, { isVoice }]) => !isVoice) ?? []
  const isLeftBehind = session.outbox.queued.some(
    (entry) => entry.communityId === conversationId && !community.get(channel, entry.channelId),
  )
  if (channelId && isLeftBehind) await session.outbox.changeChannel(conversationId, channelId)
}

/** Another device of the account may have moved a conversation in which messages of this device wait. */
export const listenForMovedConversations = (session: Session) =>
  session.onChanged(channel, ({ node, scope }) => {
    const { communityId } = parseScope(scope)
    const isConversation = node.copy.communities.get(communityId)?.about?.kind !== 'community'
    if (isConversation && session.nodeOf(communityId) === node) sendInNewChannel(session, communityId).catch(() => {})
  })

/** Moves this account to the same conversation at another node, with its queued messages. */
const moveConversation = async (session: Session, { node: former, community }: CommunityPlace, there: NodeClient) => {
  const conversationId = community.id
  // set the keeper before leaving: the queued messages would be discarded otherwise
  await session.keepers.moveTo(there, conversationId, [former.copy.address])
  await there.change(joinInvited, { communityId: conversationId })
  // the copy of a node that has just come online may lack the channels
  await there.sync.caughtUp()
  await sendInNewChannel(session, conversationId)
  await former.change(core.leaveCommunity, { communityId: conversationId })
}

/** Begins a conversation again at another node, under the same id, and invites its people there. */
const beginAgain = async (session: Session, from: CommunityPlace, there: NodeClient) => {
  const { community } = from
  const { kind, seed } = community.about ?? noAbout
  const people = [...community.all(invited).keys()].map((userId) => acquaintance(session, userId))
  const [first] = people
  // a group gets the same id again only from its founder, with the same attempt
  const [founder, attempt = ''] = seed.split(' ')
  if (!first || (kind === 'group' && founder !== session.me) || (await isWritten(session, community.id))) return
  const name = await groupNames(session).opened(community)
  if (kind === 'direct') await there.change(startDirect, { person: first.known })
  else await there.change(startGroup, { attempt, people: people.map(({ known }) => known) })
  await moveConversation(session, from, there)
  if (name !== '') await groupNames(session).begin(there, community.id, name)
  for (const person of people) await sendInvitation(person, session, community.id, kind, there.copy.address)
}

/**
 * When the account moves, takes along conversations that nobody else has joined yet: the invited people may not reach the
 * former home node. Nothing was written there, since messages wait until somebody can read them. If others have been there and
 * left again, the conversation stays with what they wrote.
 */
export const moveUnjoined = async (session: Session, former: NodeClient, there: NodeClient) => {
  for (const from of session.communities) {
    const { node, community } = from
    const isAlone = community.about?.kind !== 'community' && community.all(member).size === 1
    // the account moves even if this fails for one of them
    if (node === former && isAlone) await beginAgain(session, from, there).catch(() => {})
  }
}
