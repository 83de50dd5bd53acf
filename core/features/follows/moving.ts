/** Copies a community's follows to its new node when it moves. */
import type { NodeClient } from '../../page/node_client'
import { listSources, receive } from './model'

export const packFollows = async (from: NodeClient, communityId: string) => {
  // errors are ignored: the community has to move even if the node is too old for this, or refuses a follow
  const follows = await from.ask(listSources, { communityId }).catch(() => [])
  return async (to: NodeClient) => {
    for (const follow of follows) await to.change(receive, follow).catch(() => {})
  }
}
