/**
 * Operations between page and node that create bots with secrets, or renew these. The page makes the secrets, and shows them
 * once.
 */
import { bytes, text } from '../../../src/core_bridge/wire'
import { field } from '../../model/growing'
import { SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

/** Without `botId` a new bot is created. The answer is the bot's id. */
const botFields = {
  communityId: field(1, text),
  botId: field(2, text),
  name: field(3, text),
  secretDigest: field(4, bytes),
}

/** Creates a webhook, or gives it a new secret. */
export const openWebhook = nodeOperation(1201, 'openWebhook', { ...botFields, channelId: field(5, text) }, text)

/** Creates an API bot, or gives it a new token and a new secret to sign events with. */
export const openApiBot = nodeOperation(1202, 'openApiBot', { ...botFields, signingSecret: field(5, text) }, text)

/**
 * A new external bot consents to join a community: its device signs the community's id with this purpose. So nobody can make a bot
 * of another person's account.
 */
export const joinPurpose = 'velwyn bot'

/** Adds an external bot, whose keys its owner's page has made. The answer is its id. */
export const admitBot = nodeOperation(
  1203,
  'admitBot',
  { communityId: field(1, text), profile: field(2, SignedProfile), consent: field(3, bytes) },
  text,
)
