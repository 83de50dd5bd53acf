/** Takes pins from those who may set them. */
import * as core from '../../../src/core_bridge/core'
import { mayPin } from '../../model/community'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { findMessage, seenChannel } from '../messages/writing'
import { pinMessage, unpin } from './pinning'

export const servePins = (node: HomeNode) => {
  node.change(core.pinMessage, ({ communityId, channelId, messageId, pinned }, who) => {
    const { community, scope } = seenChannel(node, communityId, channelId, who)
    demand(mayPin(community, channelId, who.accountId), "You can't pin messages here.")
    const known = findMessage(node, scope, messageId)
    if (!known || known.content.withdrawn) return refuse('no such message')
    if (pinned) pinMessage(node, scope, messageId, known.born, who.accountId)
    else unpin(node, scope, messageId)
    node.log(communityId, who.accountId, { action: pinned ? 'pin' : 'unpin', channelId })
  })
}
