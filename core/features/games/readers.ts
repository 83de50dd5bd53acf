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
 * The same, but undefined while the community moves to another node. Its members then leave the old node one after the other,
 * and are still in the community.
 */
export const settledReadersOf = (session: Session, scope: string) =>
  communityOf(session, scope)?.about?.keptBy === '' ? readersOf(session, scope) : undefined
