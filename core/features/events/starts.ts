/** Tells a community's bots when one of its events starts. People are reminded by their own pages. */
import type { HomeNode } from '../../node/home_node'
import { nowAndAgain } from '../../node/now_and_again'
import { bots } from '../bots/bots'
import { ofChannel, ofCommunity } from './model'

const lookEveryMs = 5000

export const tellBotsOfStarts = (node: HomeNode) => {
  let lookedAt = Date.now()
  nowAndAgain(lookEveryMs, () => {
    const now = Date.now()
    const since = lookedAt
    lookedAt = now
    for (const communityId of bots(node).communityIds) {
      const community = node.communities.find(communityId)
      if (!community) continue
      for (const { start, channelId } of [
        ...community.all(ofCommunity.event).values(),
        ...community.all(ofChannel.event).values(),
      ]) {
        if (start > since && start <= now) bots(node).eventStarts(communityId, channelId)
      }
    }
  })
}
