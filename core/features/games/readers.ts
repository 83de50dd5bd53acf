/** Who can see a channel, and with it its tables. */
import { peopleReading } from '../../model/community'
import { parseScope } from '../../model/kind'
import { channel, member } from '../../model/rows'
import type { Changed, Session } from '../../page/session'

const placeOf = (session: Session, scope: string) => {
  const { communityId } = parseScope(scope)
  const node = session.nodeOf(communityId)
  return { node, community: node?.copy.communities.get(communityId) }
}

/** Undefined until the community is known. */
export const readersOf = (session: Session, scope: string) => {
  const { community } = placeOf(session, scope)
  return community?.about && peopleReading(community, parseScope(scope).channelId ?? '')
}

/**
 * The same, but undefined while people only seem to have lost sight of the channel:
 * - while the community is loading, since its members come last;
 * - while it moves to another node: its members leave the old one one after the other, and are still in the community. The copy of
 *   the new one lacks the channel at first, so nobody seems to read it, not even this person.
 */
export const settledReadersOf = (session: Session, scope: string) => {
  const { node, community } = placeOf(session, scope)
  if (!community || !node?.sync.isCurrent || !node.copy.hasAllMembers(community)) return undefined
  if (community.about?.keptBy !== '') return undefined
  const readers = readersOf(session, scope)
  return readers?.has(session.me) ? readers : undefined
}

/** Calls `act` with a community's id when `settledReadersOf` may have changed there. */
export const onReadersChanged = (session: Session, act: (communityId: string) => void) => {
  const actOnChange = ({ scope }: Changed<unknown>) => act(parseScope(scope).communityId)
  session.onChanged(member, actOnChange)
  session.onChanged(channel, actOnChange)
  session.onReturned(({ copy }) => {
    for (const communityId of copy.communities.keys()) act(communityId)
  })
}
