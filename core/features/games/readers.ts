/** Who can see a channel, and with it its tables. */
import { peopleReading } from '../../model/community'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'

const communityOf = (session: Session, scope: string) => {
  const { communityId } = parseScope(scope)
  return session.nodeOf(communityId)?.copy.communities.get(communityId)
}

/** Undefined until the community is known. */
export const readersOf = (session: Session, scope: string) => {
  const community = communityOf(session, scope)
  return community?.about && peopleReading(community, parseScope(scope).channelId ?? '')
}

/**
 * The same, but undefined while the community moves to another node: its members leave the old one one after the other, and are
 * still in the community. The copy of the new one lacks the channel at first, so nobody seems to read it, not even this person.
 */
export const settledReadersOf = (session: Session, scope: string) => {
  if (communityOf(session, scope)?.about?.keptBy !== '') return undefined
  const readers = readersOf(session, scope)
  return readers?.has(session.me) ? readers : undefined
}
