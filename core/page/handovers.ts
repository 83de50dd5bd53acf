import type { Community } from '../model/community'
import { ownersOf, profile } from '../model/rows'
import { bringHandovers } from '../protocol/moving_operations'
import type { Connections } from './connections'

/**
 * Tells a node that was restored from a backup to whom a community has been handed over since. The owners' profiles go with it,
 * because the node checks their signatures.
 */
export const giveHandovers = async (connections: Connections, address: string, community: Community) => {
  const { id: communityId, about } = community
  if (!about?.handovers.length) return
  const profiles = [...ownersOf(about)].flatMap((owner) => community.get(profile, owner) ?? [])
  await connections.ask(address, bringHandovers, { communityId, handovers: about.handovers, profiles })
}
