/** The conversation of two people, which lies at the home node of one of them. */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { channelsInOrder } from '../../model/community'
import { communityIdOf, type Invitation, invited, member, seedOfTwo } from '../../model/rows'
import { nodeAddress } from '../../page/connections'
import type { NodeClient } from '../../page/node_client'
import type { CommunityPlace, Session } from '../../page/session'
import { joinInvited, startDirect } from '../../protocol/node_operations'
import { acquaintance, type Person } from '../people/finding'
import { invitationsOf, tell } from './telling'

/** People elsewhere can't come to a home node on this computer: a conversation with them begins at theirs. */
export const placeFor = async (session: Session, people: readonly Person[]) => {
  const { home } = session
  const elsewhere = people.find(({ known }) => !isOnThisMachine(known.profile.homeServer))
  if (!elsewhere || !isOnThisMachine(home.copy.address)) return home
  return session.addNode(elsewhere.known.profile.homeServer)
}

/**
 * Where the conversation is already, or where the other one waits. A new one begins at the home of the one whose id comes
 * first, so that two who both open it need no invitation; while that node is away, at the other's.
 */
const nodeOfTwo = async (session: Session, person: Person, conversationId: string) => {
  const { id, known, isBot } = person
  const there = session.nodeOf(conversationId)
  if (there) return there
  const waiting = invitationsOf(session).find(
    ({ communityId, found }) => communityId === conversationId && found.inviterId === id,
  )
  if (waiting) return session.addNode(waiting.found.node)
  if (session.me < id && !isBot) return placeFor(session, [person])
  const { homeServer } = known.profile
  try {
    await session.account.connections.to(homeServer)
  } catch (error) {
    if (isBot || !(error instanceof ConnectionLost)) throw error
    return session.home
  }
  return session.addNode(homeServer)
}

export const openDirect = async (session: Session, person: Person, { invites = true } = {}) => {
  const conversationId = await communityIdOf({ kind: 'direct', seed: seedOfTwo(session.me, person.id) })
  const node = await nodeOfTwo(session, person, conversationId)
  await session.enter(node, conversationId)
  const community = node.copy.communities.get(conversationId)
  const isThere = community?.get(member, session.me) !== undefined
  // both are there, or the other one has left and is asked back when something is written to them; bots are asked at once
  if (isThere && (community.get(member, person.id) || !(person.isBot || community.get(invited, person.id)))) {
    return { conversationId }
  }
  const opened = await node.change(startDirect, { person: person.known })
  if (opened.conversationId !== conversationId) throw new CoreError('unexpected answer')
  if (opened.waits && invites && !person.isBot) await tell(person, session, conversationId, 'direct', node.copy.address)
  return { conversationId }
}

/**
 * Both may have opened their conversation while one's node was away. The one whose id comes first stays where they are; the
 * other one, who is still alone in theirs, comes over with what they wrote.
 */
export const comeOver = async (session: Session, conversationId: string, { kind, node, inviterId }: Invitation) => {
  const from = session.community(conversationId)
  const isElsewhere = nodeAddress(node) !== from.node.copy.address
  if (kind !== 'direct' || !isElsewhere || session.me < inviterId || from.community.all(member).size > 1) return
  await goOver(session, from, await session.addNode(node))
}

/** The conversation goes on at another node, with what waits to be sent. */
const goOver = async (session: Session, { node: own, community }: CommunityPlace, there: NodeClient) => {
  const conversationId = community.id
  // in this order what they wrote doesn't end with the place where they were
  await session.setKeeper(there, conversationId)
  await there.change(joinInvited, { communityId: conversationId })
  // a node that has just come back may not have told of its channels yet
  await there.sync.caughtUp()
  const joined = session.community(conversationId).community
  const [channelId] = channelsInOrder(joined).find(([, { isVoice }]) => !isVoice) ?? []
  if (channelId) await session.outbox.goOnIn(conversationId, channelId)
  await own.change(core.leaveCommunity, { communityId: conversationId })
}

const bring = async (session: Session, there: NodeClient, from: CommunityPlace, userId: string) => {
  const person = acquaintance(session, userId)
  await there.change(startDirect, { person: person.known })
  await goOver(session, from, there)
  await tell(person, session, from.community.id, 'direct', there.copy.address)
}

/** Conversations to which nobody has come yet go along when the account moves: the others may not reach its former home. */
export const bringAlong = async (session: Session, there: NodeClient) => {
  for (const from of session.communities) {
    const { node, community } = from
    const [userId] = community.all(invited).keys()
    const isAlone = community.about?.kind === 'direct' && community.all(member).size === 1
    // one that can't come keeps nobody from moving
    if (node === session.home && isAlone && userId) await bring(session, there, from, userId).catch(() => {})
  }
}
