/** How much room a community's files take, and what becomes of old ones. */
import * as core from '../../../src/core_bridge/core'
import { may } from '../../model/community'
import type { HomeNode } from '../../node/home_node'
import { demand, demandOwner, ownCommunity } from '../../node/rules'

const longestDays = 3650

export const serveStorage = (node: HomeNode) => {
  const { communities, files } = node

  node.answer(core.communityStorage, ({ communityId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    if (community.about?.kind !== 'community') return undefined
    demand(may(community, who.accountId, 'manageChannels'), "only the community's managers see its storage")
    return {
      usedBytes: files.used(communityId),
      limitBytes: files.limit(communityId),
      canEdit: community.isOwner(who.accountId),
      ...files.rules(communityId),
    }
  })

  node.remove(core.setCommunityStorage, ({ communityId, ...rules }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demandOwner(community, who, "only the owner can change the community's storage settings")
    demand(rules.keepDays <= longestDays, 'keep files at most 10 years')
    files.setRules(communityId, rules)
  })
}
