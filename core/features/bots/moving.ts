/** Bots don't move with their community: their secrets and what they remember stay. Those from blocks are made anew. */
import * as core from '../../../src/core_bridge/core'
import type { NodeClient } from '../../page/node_client'

/** Learns what bots a community has before it goes. The answer makes them at the new node, switched off. */
export const packBots = async (from: NodeClient, communityId: string) => {
  const bots = await from.ask(core.bots, { communityId })
  return async (to: NodeClient) => {
    for (const { kind, rules } of bots) {
      // a node without bots keeps nobody from moving there
      if (kind === 'node') await to.change(core.createNodeBot, { communityId, rules }).catch(() => {})
    }
  }
}
