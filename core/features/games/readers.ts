/** Who can see a channel, and with it its tables. */
import { peopleReading } from '../../model/community'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'

/** Undefined until the community is known. */
export const readersOf = (session: Session, scope: string) => {
  const { communityId, channelId = '' } = parseScope(scope)
  const community = session.nodeOf(communityId)?.copy.communities.get(communityId)
  return community?.about && peopleReading(community, channelId)
}
