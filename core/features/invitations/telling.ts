/** Sends invitations to the home nodes of the invited people, and lists those that this account has received. */
import { CommunityKind } from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { bool, optional, text, u64, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { serverCanRead } from '../../model/community'
import { field, growing } from '../../model/growing'
import { channel, invitation, member } from '../../model/rows'
import { DeliveryQueue, isTemporary } from '../../page/delivery_queue'
import type { Session } from '../../page/session'
import { leaveInvitation, newestBefore } from '../../protocol/node_operations'
import { findAcquaintance, type Person } from '../people/finding'
import { invitationsLastMs } from './model'

/** How many members an invitation names. */
const mostNamed = 5

/** A queued invitation, because the invited person's home node is offline. */
const QueuedInvitation = growing({
  /** The invited person's home node. */
  address: field(1, text),
  accountId: field(2, text),
  communityId: field(3, text),
  kind: field(4, CommunityKind),
  /** The node that keeps the community. */
  node: field(5, text),
  /** Names of some members. */
  present: field(6, text),
  /** When the person was invited. */
  at: field(7, u64),
  serverReads: field(8, bool),
  /** Of a conversation of two: something was written there. */
  isWritten: field(9, optional(bool)),
})
type QueuedInvitation = Value<typeof QueuedInvitation>

export const queuedInvitations = part((session: Session) => {
  const nameOf = ({ accountId, communityId }: QueuedInvitation) => `${accountId} ${communityId}`
  const deliver = async ({ address, at, ...invitation }: QueuedInvitation) => {
    if (Date.now() > at + invitationsLastMs) return
    // both the person and the community may have moved to other nodes since
    const { accountId, communityId } = invitation
    const { homeServer = address } = findAcquaintance(session, accountId)?.known.profile ?? {}
    const node = session.nodeOf(communityId)?.copy.address ?? invitation.node
    await session.askAnyNode(homeServer, leaveInvitation, { ...invitation, node }).catch((error) => {
      // if the node refuses, the invitation leaves the queue
      if (isTemporary(error)) throw error
    })
  }
  const mayVisit = () => !session.isInvisible
  return new DeliveryQueue(session, 'invitations-owed/', QueuedInvitation, nameOf, deliver, mayVisit)
})

const invitationFor = (
  { id, known }: Person,
  session: Session,
  communityId: string,
  kind: CommunityKind,
  node: string,
): QueuedInvitation => {
  const community = session.nodeOf(communityId)?.copy.communities.get(communityId)
  const others = [...(community?.all(member).keys() ?? [])].filter((userId) => userId !== session.me)
  const present =
    kind === 'direct'
      ? ''
      : others
          .slice(0, mostNamed)
          .map((userId) => session.nameOf(communityId, userId))
          .join(', ')
  const serverReads =
    community !== undefined && [...community.all(channel).keys()].some((id) => serverCanRead(community, id))
  const address = known.profile.homeServer
  return { address, accountId: id, communityId, kind, node, present, serverReads, at: Date.now() }
}

/** Whether something was written in a conversation. Asks its node, since this device may not be able to read it. */
export const isWritten = async (session: Session, communityId: string) => {
  const { node, community } = session.community(communityId)
  const before = Number.MAX_SAFE_INTEGER
  const newestBirths = await Promise.all(
    [...community.all(channel).keys()].map((channelId) => node.ask(newestBefore, { communityId, channelId, before })),
  )
  return newestBirths.some((birth) => birth !== 0) // 0 if there is no message
}

/** Stores an invitation at the person's home node. If that is offline, queues it. */
export const sendInvitation = async (
  person: Person,
  session: Session,
  communityId: string,
  kind: CommunityKind,
  node: string,
) => {
  const queued = {
    ...invitationFor(person, session, communityId, kind, node),
    // the person is invited even if the conversation's node doesn't answer now
    isWritten: kind === 'direct' && (await isWritten(session, communityId).catch(() => false)),
  }
  const { address, at, ...invitation } = queued
  try {
    await session.askAnyNode(address, leaveInvitation, invitation)
  } catch (error) {
    if (!(error instanceof ConnectionLost)) throw error
    await queuedInvitations(session).add(queued)
  }
}

/**
 * Sends the address of a community's new node to members who were offline when it moved: if the old node is gone when they come
 * back, they can't ask it. This is only queued, so the caller doesn't wait for their home nodes.
 */
export const sendNewNode = async (session: Session, communityId: string, people: readonly Person[]) => {
  const { node } = session.community(communityId)
  const all = people.map((person) => invitationFor(person, session, communityId, 'community', node.copy.address))
  await queuedInvitations(session).add(...all)
}

/** The invitations at the account's home node and at its former ones: people who don't know the new one send them there. */
export const invitationsOf = (session: Session) =>
  session.homes.flatMap((storedAt) =>
    [...storedAt.copy.accountRows.all(invitation)].map(([communityId, found]) => ({
      storedAt,
      communityId,
      invitation: found,
    })),
  )
