/** Webhooks: what is sent to the secret address of a webhook is posted in its channel. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { textContent } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { HttpPath } from '../../node/http'
import { safeText } from './bot_actions'
import { hookText } from './hook_text'
import { botWithSecret } from './secrets'
import { ServerBot } from './server_bot'

const largestBody = 1024 ** 2
const postsAMinute = 30

export const hooks: HttpPath = {
  method: 'POST',
  path: '/hooks/',
  async answer({ rest, headers, body }, node) {
    const [id = '', secret = ''] = rest.split('/')
    // The secret is checked before the rate, so requests with a wrong one don't use up the
    // webhook's posts.
    const stored = botWithSecret(node, 'webhook', id, secret)
    if (!stored) return { status: 404 }
    try {
      // Counted per webhook and before the body is read, so bodies that turn out to be empty count
      // too.
      node.rates.demand(`${id} posts`, postsAMinute, minuteMs, 'the bot is sending too many messages')
    } catch {
      return { status: 429, headers: { 'Retry-After': '60' } }
    }
    // Without a content type, JSON and plain text are still read, but a form is taken as plain
    // text.
    const text = safeText(hookText(headers['content-type'] ?? '', await body(largestBody)))
    if (text.trim() === '') return { status: 400, body: 'There is nothing to say in this.' }
    const webhook = new ServerBot(node, id, stored)
    const { community } = webhook
    if (!community) return { status: 404 }
    try {
      await webhook.say(community, stored.channelId, textContent(text))
    } catch (error) {
      // A refusal by the core is told to the sender. Other errors aren't answered here but passed
      // on.
      if (error instanceof CoreError) return { status: 403, body: error.message }
      throw error
    }
    return { status: 204 }
  },
}
