/** Messages of a bot to one person, in the conversation that the two have. */
import type { Community } from '../../model/community'
import { randomId } from '../../model/ids'
import { blocked, channel, member, textContent } from '../../model/rows'
import { openDirect } from '../conversations/node'
import { storeInvitation } from '../invitations/storing'
import type { BotEvent } from './language/world'
import { memoryScope, mostUndelivered, pending, waitsForReceiver } from './model'
import type { ServerBot } from './server_bot'

const textChannel = (conversation: Community) =>
  [...conversation.all(channel)].find(([, { isVoice }]) => !isVoice)?.[0] ?? ''

const say = (bot: ServerBot, conversation: Community, text: string, id?: string) =>
  bot.say(conversation, textChannel(conversation), textContent(text), { id })

/**
 * Sends a person a direct message. If they have just used a command or button of the bot, they join the conversation at once.
 * Others are invited, and the message is stored until they have joined, because members can't read what was written before.
 * Repeated with the same id, it is sent only once.
 */
export const sendDirect = async (bot: ServerBot, event: BotEvent, text: string, id = randomId()) => {
  const { node } = bot
  const { rows, people, communities, accounts } = node
  const { memberId, askedBy } = event
  const person = accounts.find(memberId)
  if (!person || text.trim() === '' || rows.read(memberId, blocked, bot.id)) return
  const hasAsked = memberId === askedBy
  // only a person's home node tells them about invitations
  if (!hasAsked && person.profile.homeServer !== node.address) return
  const conversationId = await node.changes.make(() => {
    const { conversationId, waits: hasToJoin } = openDirect(node, bot.id, person)
    if (hasToJoin && hasAsked) people.join(conversationId, memberId)
    else if (hasToJoin) {
      const about = { communityId: conversationId, kind: 'direct' as const, node: node.address }
      storeInvitation(node, memberId, bot.id, { ...about, present: '', serverReads: true })
    }
    return conversationId
  })
  const conversation = communities.find(conversationId)
  if (conversation?.get(member, memberId)) return say(bot, conversation, text, id)
  const undelivered = { at: 0, index: 0, text, event: JSON.stringify({ ...event, conversationId }) }
  await node.changes.make(() => {
    const scope = memoryScope(bot.id)
    const waiting = rows.list(scope, pending).filter(([, later]) => waitsForReceiver(later))
    // many people never join, so the oldest message is dropped
    const [oldest] = waiting
    if (oldest && waiting.length >= mostUndelivered) rows.drop(scope, pending, oldest[0])
    rows.put(scope, pending, id, undelivered)
  })
}

/** Sends the stored messages when their receiver has joined the conversation. */
export const sendStored = async (bot: ServerBot, conversation: Community) => {
  const scope = memoryScope(bot.id)
  for (const [id, later] of bot.node.rows.list(scope, pending)) {
    if (!waitsForReceiver(later) || JSON.parse(later.event).conversationId !== conversation.id) continue
    await say(bot, conversation, later.text, id)
    await bot.node.changes.make(() => bot.node.rows.drop(scope, pending, id))
  }
}
