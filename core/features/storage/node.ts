/** Serves how much storage a community's files use, and its rules for deleting old ones. */
import * as core from '../../../src/core_bridge/core'
import { may } from '../../model/community'
import { members, whoOwns } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'

/**
 * The limit itself is allowed: 3650 days pass and 3651 are refused.
 */
const longestDays = 3650

export const serveStorage = (node: HomeNode) => {
  const { files } = node

  // Gives undefined for anything that isn't a community in the narrower sense, and packStorage
  // then has no rules to carry over. Managers may look, but canEdit is true for the owner alone.
  node.answer(core.communityStorage, members, (_args, { community }, who) => {
    if (community.about?.kind !== 'community') return undefined
    demand(may(community, who.accountId, 'manageChannels'), "only the community's managers see its storage")
    return {
      usedBytes: files.used(community.id),
      limitBytes: files.limit(community.id),
      canEdit: community.isOwner(who.accountId),
      ...files.rules(community.id),
    }
  })

  // Stricter than reading: the right to manage channels isn't enough here, because these rules
  // decide which files get deleted.
  const whoDecides = whoOwns("only the owner can change the community's storage settings")
  node.remove(core.setCommunityStorage, whoDecides, (rules, { community }) => {
    demand(rules.keepDays <= longestDays, 'keep files at most 10 years')
    files.setRules(community.id, rules)
  })
}
