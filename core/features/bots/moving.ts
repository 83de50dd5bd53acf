/**
 * Bots don't move with their community, since their secrets and values stay at the old node. Those made of blocks are created
 * again at the new one.
 */
import * as core from '../../../src/core_bridge/core'
import type { NodeClient } from '../../page/node_client'

/** Reads a community's bots before it moves. Returns a function that creates them at the new node, switched off. */
export const packBots = async (from: NodeClient, communityId: string) => {
  const bots = await from.ask(core.bots, { communityId })
  return async (to: NodeClient) => {
    for (const { kind, rules } of bots) {
      // a community can move to a node that allows no bots
      if (kind === 'node') await to.change(core.createNodeBot, { communityId, rules }).catch(() => {})
    }
  }
}
