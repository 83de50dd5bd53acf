/** Serves pinning and unpinning of messages. */
import * as core from '../../../src/core_bridge/core'
import { mayPin } from '../../model/community'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { whoSeesMessage } from '../messages/writing'
import { pinMessage, unpin } from './pinning'

/**
 * Builds on the rule for seeing a message, and hands its result on, so the handler needn't find
 * the channel or message again.
 */
const whoMayPin: typeof whoSeesMessage = (node, args, who) => {
  const seen = whoSeesMessage(node, args, who)
  demand(mayPin(seen.community, seen.channelId, who.accountId), "You can't pin messages here.")
  // A withdrawn message is refused for unpinning as well, since both directions pass through this
  // guard.
  return seen.known.content.withdrawn ? refuse('no such message') : seen
}

export const servePins = (node: HomeNode) => {
  node.change(core.pinMessage, whoMayPin, ({ pinned }, { community, channelId, scope, messageId, known }, who) => {
    // `born` is stored with the pin, so that a page can ask for the message without having it yet.
    if (pinned) pinMessage(node, scope, messageId, known.born, who.accountId)
    else unpin(node, scope, messageId)
    // Reached only if the change above didn't throw, so a refused pin leaves no entry.
    node.log(community.id, who.accountId, { action: pinned ? 'pin' : 'unpin', channelId })
  })
}
