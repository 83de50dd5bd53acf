/** A community that moves goes on following what it followed. */
import type { NodeClient } from '../../page/node_client'
import { listSources, receive } from './model'

export const packFollows = async (from: NodeClient, communityId: string) => {
  // neither an older node nor a follow that is refused keeps anybody from moving
  const follows = await from.ask(listSources, { communityId }).catch(() => [])
  return async (to: NodeClient) => {
    for (const follow of follows) await to.change(receive, follow).catch(() => {})
  }
}
