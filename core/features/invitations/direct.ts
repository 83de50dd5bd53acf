/**
 * Opens conversations of two people, which the home node of one of them keeps. Takes conversations along when the account moves.
 */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { channelsInOrder } from '../../model/community'
import { parseScope } from '../../model/kind'
import { channel, communityIdOf, directSeed, type Invitation, invited, member, noAbout } from '../../model/rows'
import { nodeAddress } from '../../page/connections'
import type { NodeClient } from '../../page/node_client'
import type { CommunityPlace, Session } from '../../page/session'
import { joinInvited, startDirect, startGroup } from '../../protocol/node_operations'
import { groupNames } from '../conversations/group_name'
import { isWrittenIn } from '../conversations/model'
import { acquaintance, type Person } from '../people/finding'
import { invitationsOf, sendInvitation } from './telling'

/**
 * The node for a new conversation. People elsewhere can't reach a home node on this computer, so a conversation with them is
 * created at their home node.
 */
export const nodeForNew = async (session: Session, people: readonly Person[]) => {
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
    ({ communityId, found }) => communityId === conversationId && found.inviterId === id,
  )
  if (waiting) return session.addNode(waiting.found.node)
  if (session.me < id && !isBot) return nodeForNew(session, [person])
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
 * Two people can have their conversation at two nodes: both have created it while one of the nodes was offline, or one has left
 * it and begins it again. This page is alone in its one and was invited to the other. They meet where something was written, so
 * that it stays, and otherwise in the one of the person whose id comes first. Queued messages come along.
 */
export const joinFirstOfTwo = async (
  session: Session,
  conversationId: string,
  { kind, node, inviterId }: Invitation,
) => {
  const from = session.community(conversationId)
  const [here, there] = [from.node.copy.address, nodeAddress(node)]
  if (kind !== 'direct' || there === here || from.community.all(member).size > 1) return
  // the inviter would see that an invisible person is there: the invitation waits
  if (session.isInvisible) throw new CoreError('community exists')
  const wasUsed = (address: string) => session.askAnyNode(address, isWrittenIn, { communityId: conversationId })
  const [isUsedHere, isUsedThere] = [await wasUsed(here), await wasUsed(there)]
  if (!isUsedHere && (isUsedThere || session.me > inviterId))
    return moveConversation(session, from, await session.addNode(node))
  if (isUsedThere || !isUsedHere) return
  const person = acquaintance(session, inviterId)
  await from.node.change(startDirect, { person: person.known })
  await sendInvitation(person, session, conversationId, 'direct', here)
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
  await session.keepers.moveTo(there, conversationId)
  await there.change(joinInvited, { communityId: conversationId })
  // the copy of a node that has just come online may lack the channels
  await there.sync.caughtUp()
  await sendInNewChannel(session, conversationId)
  await former.change(core.leaveCommunity, { communityId: conversationId })
}

/** Begins a conversation again at another node, under the same id, and invites its people there. */
const beginAgain = async (session: Session, { node: former, community }: CommunityPlace, there: NodeClient) => {
  const { kind, seed } = community.about ?? noAbout
  const people = [...community.all(invited).keys()].map((userId) => acquaintance(session, userId))
  const [first] = people
  // a group gets the same id again only from its founder, with the same attempt
  const [founder, attempt = ''] = seed.split(' ')
  if (!first || (kind === 'group' && founder !== session.me)) return
  const name = await groupNames(session).opened(community)
  if (kind === 'direct') await there.change(startDirect, { person: first.known })
  else await there.change(startGroup, { attempt, people: people.map(({ known }) => known) })
  await moveConversation(session, { node: former, community }, there)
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
    if (node !== former || !isAlone) continue
    try {
      // this device's copy may lack what others can read
      if (!(await node.ask(isWrittenIn, { communityId: community.id }))) await beginAgain(session, from, there)
    } catch {
      // the account moves all the same
    }
  }
}
