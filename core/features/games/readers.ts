/** Who can see a channel, and with it its tables. */
import { peopleReading } from '../../model/community'
import { parseScope } from '../../model/kind'
import { channel, member } from '../../model/rows'
import type { Changed, Session } from '../../page/session'

/** Undefined until the community is known. */
export const readersOf = (session: Session, scope: string) => {
  const { communityId, channelId = '' } = parseScope(scope)
  const community = session.nodeOf(communityId)?.copy.communities.get(communityId)
  return community?.about && peopleReading(community, channelId)
}

/**
 * Calls `act` with a community's id when people there may have lost sight of a channel. Not while the community is still loading,
 * when it may lack channels and most of its members: nobody loses their seat by that.
 */
export const onReadersLost = (session: Session, act: (communityId: string) => void) => {
  const check = (communityId: string) => {
    const node = session.nodeOf(communityId)
    const community = node?.copy.communities.get(communityId)
    if (community && node?.sync.isCurrent && node.copy.hasAllMembers(community)) act(communityId)
  }
  const checkChanged = ({ scope }: Changed<unknown>) => check(parseScope(scope).communityId)
  session.onChanged(member, checkChanged)
  session.onChanged(channel, checkChanged)
  session.onReturned(({ copy }) => {
    for (const communityId of copy.communities.keys()) check(communityId)
  })
}
