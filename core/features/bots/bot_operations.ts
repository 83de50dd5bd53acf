/** What the page asks the node for bots beyond the core's own operations: secrets are made in the page, and shown there once. */
import { bytes, text } from '../../../src/core_bridge/wire'
import { field } from '../../model/growing'
import { SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

/** Without a bot's id it is a new one. The answer is its id. */
const ofBot = {
  communityId: field(1, text),
  botId: field(2, text),
  name: field(3, text),
  secretDigest: field(4, bytes),
}

/** Has a webhook opened by another secret. */
export const openWebhook = nodeOperation(1201, 'openWebhook', { ...ofBot, channelId: field(5, text) }, text)

/** Has the program of an API bot named by another token, and its events signed with another secret. */
export const openApiBot = nodeOperation(1202, 'openApiBot', { ...ofBot, signingSecret: field(5, text) }, text)

/** What a bot's device signs to join a community: nobody makes a bot of somebody else's account. */
export const joinPurpose = 'velwyn bot'

/** Takes in an external bot, whose keys its owner's page has made. The answer is its id. */
export const admitBot = nodeOperation(
  1203,
  'admitBot',
  { communityId: field(1, text), profile: field(2, SignedProfile), consent: field(3, bytes) },
  text,
)
