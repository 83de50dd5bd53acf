/**
 * Bots don't move with their community, since their secrets, and the values that their rules have set, stay at the old node.
 * Those made of blocks are created again at the new one, with their roles.
 */
import * as core from '../../../src/core_bridge/core'
import { member } from '../../model/rows'
import type { NodeClient } from '../../page/node_client'

/** Reads a community's bots before it moves. Returns a function that creates them at the new node, switched off. */
export const packBots = async (from: NodeClient, communityId: string) => {
  const madeOfBlocks = (await from.ask(core.bots, { communityId })).filter(({ kind }) => kind === 'node')
  const members = from.copy.communities.get(communityId)
  const packed = madeOfBlocks.map(({ id, rules }) => ({ rules, roleIds: members?.get(member, id)?.roleIds ?? [] }))
  return async (to: NodeClient) => {
    const create = async ({ rules, roleIds }: (typeof packed)[number]) => {
      const userId = await to.change(core.createNodeBot, { communityId, rules })
      for (const roleId of roleIds) await to.change(core.setMemberRole, { communityId, userId, roleId, given: true })
    }
    // a community can move to a node that allows no bots
    for (const bot of packed) await create(bot).catch(() => {})
  }
}
