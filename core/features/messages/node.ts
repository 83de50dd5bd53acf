/** Takes what pages write. */
import * as core from '../../../src/core_bridge/core'
import type { HomeNode } from '../../node/home_node'
import { findKeys, newestBefore, offerKey, passKeysOn, takeBack, write } from '../../protocol/node_operations'
import { passOn } from './passing_on'
import { seenChannel, writings } from './writing'

export const serveMessages = (node: HomeNode) => {
  const written = writings(node)

  // a message's own id makes it once: its answer needn't be kept
  node.serve(write, async (writing, connection, who) => {
    const taken = await node.changes.make(() => written.put(writing, who), false, who)
    return { taken, answer: node.hurry(connection) }
  })
  node.remove(takeBack, ({ communityId, channelId, ids }, who) => written.takeBack(communityId, channelId, ids, who))
  node.change(offerKey, ({ communityId, channelId, key }, who) => written.offerKey(communityId, channelId, key, who))
  node.answer(findKeys, ({ communityId, channelId }, who) => written.findKeys(communityId, channelId, who))
  node.change(passKeysOn, (passed, who) => passOn(node, passed, who))
  node.answer(newestBefore, ({ communityId, channelId, before }, who) => {
    const { scope } = seenChannel(node, communityId, channelId, who)
    for (const { born } of node.rows.births(scope, 0, before)) return born
    return 0
  })
  node.remove(core.deleteMessage, ({ communityId, channelId, messageId }, who) =>
    written.remove(communityId, channelId, messageId, who),
  )
}
