/** How long a community keeps its files, and which go first, holds wherever it is. */
import * as core from '../../../src/core_bridge/core'
import type { NodeClient } from '../../page/node_client'

export const packStorage = async (from: NodeClient, communityId: string) => {
  const rules = await from.ask(core.communityStorage, { communityId })
  return async (to: NodeClient) => {
    if (!rules) return
    const { oldestFirst, keepDays } = rules
    await to.change(core.setCommunityStorage, { communityId, oldestFirst, keepDays })
  }
}
