/** Carries out the actions of bots that other people notice. Both the rules of bots and the programs of API bots use this. */
import { CoreError, type Refusal } from '../../../src/core_bridge/native_core'
import {
  ChannelRight,
  type Community,
  channelRights,
  channelsInOrder,
  may,
  mayGive,
  mayGiveTo,
  mayInChannel,
  type Permission,
} from '../../model/community'
import { channelScope } from '../../model/kind'
import {
  type Content,
  channel,
  longestButton,
  longestText,
  member,
  mostButtons,
  role,
  textContent,
} from '../../model/rows'
import { threadWith } from '../../model/threads'
import { minuteMs } from '../../model/times'
import { members } from '../../node/guards'
import { giveRole, timeOut, whoMayGiveRole, whoMayTimeOut } from '../members/actions'
import { findMessage, whoMayDelete, withdraw } from '../messages/writing'
import { sendDirect } from './direct'
import { withoutSign } from './language/notations'
import type { BotAction, BotEvent } from './language/world'
import type { ServerBot } from './server_bot'

const sendsAMinute = 60
const longestPollText = 300

/** Thrown if an action can't work until people change something. A bot made of blocks is then paused, with this reason. */
export class BotMustPause extends CoreError {
  constructor(reason: Refusal) {
    super(reason)
  }
}

/**
 * Thrown if the bot may not change a member's roles because they stand above it. The bot tells them so, and the run ends: its next
 * blocks may say that it worked.
 */
export class StandsAboveBot extends CoreError {
  constructor() {
    super("target's role is not below yours")
  }
}

const mayNotSend = "You can't send messages in this channel."

/** Makes a text safe that may contain what other people wrote: it can't mention everyone, and isn't too long. */
export const safeText = (text: string) => text.replaceAll('<@everyone>', '@everyone').slice(0, longestText)

const buttonsOf = (labels: readonly string[]) =>
  [...new Set(labels.map((label) => label.trim().slice(0, longestButton)).filter(Boolean))].slice(0, mostButtons)

/** The community or conversation of an event. Refuses those that the bot isn't in, since a program can name any id. */
const communityOf = ({ node, who, stored }: ServerBot, { conversationId = stored.communityId }: BotEvent) =>
  members(node, { communityId: conversationId }, who).community

/** By the names that `neededPermissions` gives them. */
const permissions = {
  send: 'send',
  kick: 'kick',
  manage_roles: 'manageRoles',
  manage_messages: 'manageMessages',
} as const satisfies Readonly<Record<string, Permission>>

const demandPermission = ({ id }: ServerBot, community: Community, need: keyof typeof permissions) => {
  if (!may(community, id, permissions[need])) throw new BotMustPause(`The bot lacks the permission "${need}".`)
}

/**
 * The channel to write in: the one that the rule names, else that of the event, else the first text channel that isn't
 * encrypted.
 */
const channelFor = (bot: ServerBot, community: Community, named: string | null, event: BotEvent) => {
  const hasRight = (channelId: string, right: number) => mayInChannel(community, channelId, bot.id, right)
  if (named !== null) {
    // anybody may write to a bot: what fails in a conversation must not pause it in its community
    if (event.conversationId !== undefined) throw new CoreError('That channel no longer exists.')
    const channelId = withoutSign(named)
    const known = community.get(channel, channelId)
    if (!known) throw new BotMustPause('That channel no longer exists.')
    if (known.encrypted && !hasRight(channelId, ChannelRight.view)) {
      throw new BotMustPause('Only the owner can let a bot on the server read an encrypted channel.')
    }
    if (!hasRight(channelId, ChannelRight.send)) throw new BotMustPause(`The bot can't write in #${known.name}.`)
    return channelId
  }
  if (community.about?.kind === 'community') demandPermission(bot, community, 'send')
  const open = channelsInOrder(community).find(
    ([channelId, place]) =>
      !place.isVoice && !place.encrypted && place.kind === 'text' && hasRight(channelId, ChannelRight.send),
  )
  const channelId = event.channelId || open?.[0]
  if (channelId === undefined) throw new CoreError('the community has no text channel')
  if (!hasRight(channelId, ChannelRight.send)) throw new CoreError(mayNotSend)
  return channelId
}

interface HowToPost {
  /** The channel that the rule names, if it names one. */
  readonly channel?: string | null
  readonly isReply?: boolean
  /** A message that is sent again with the same id is there only once. */
  readonly id?: string | undefined
}

const countSent = ({ node, id }: ServerBot) =>
  node.rates.demand(`${id} sends`, sendsAMinute, minuteMs, 'the bot is sending too many messages')

const post = async (
  bot: ServerBot,
  event: BotEvent,
  content: Content,
  { channel = null, isReply = false, id }: HowToPost = {},
) => {
  const { node } = bot
  const community = communityOf(bot, event)
  const channelId = channelFor(bot, community, channel, event)
  countSent(bot)
  const cause = channel === null ? findMessage(node, channelScope(community.id, channelId), event.messageId) : undefined
  const answer =
    isReply && cause && !cause.content.withdrawn
      ? { replyTo: event.messageId, replyBorn: cause.born, replyAuthorId: cause.content.authorId }
      : {}
  const threadId = cause && threadWith({ community, channelId }, { ...cause.content, id: event.messageId })
  await bot.say(community, channelId, { ...content, ...answer }, { threadId, id })
}

/**
 * Carries out an action, with the same checks as for people. A message that it sends gets this id, if there is one. False if
 * there is nothing to do, for example because the text is empty.
 */
export const perform = async (bot: ServerBot, action: BotAction, event: BotEvent, id?: string): Promise<boolean> => {
  const { node, who } = bot
  const { memberId: userId, channelId, messageId } = event
  switch (action.kind) {
    case 'send':
    case 'reply': {
      const text = safeText(action.text)
      if (text.trim() === '') return false
      const named = action.kind === 'send' ? action.channel : null
      const content = { ...textContent(text), buttons: buttonsOf(action.buttons) }
      await post(bot, event, content, { channel: named, isReply: action.kind === 'reply', id })
      return true
    }
    case 'poll': {
      const [question, ...options] = [action.question, ...action.options].map((text) =>
        text.trim().slice(0, longestPollText),
      )
      if (!question) return false
      const answers = options.filter(Boolean)
      const poll = { question, options: answers.length < 2 ? ['👍', '👎'] : answers, multiple: false }
      await post(bot, event, { ...textContent(''), poll }, { id })
      return true
    }
    case 'react': {
      const community = communityOf(bot, event)
      const known = findMessage(node, channelScope(community.id, channelId), messageId)
      if (!known) return false
      const [messageKey] = known.content.keys
      await bot.react(community, channelId, messageId, messageKey, action.emoji ?? '👍')
      return true
    }
    case 'dm':
      if (action.text.trim() === '' || !node.accounts.find(userId)) return false
      countSent(bot)
      await sendDirect(bot, event, safeText(action.text), id)
      return true
  }
  // the other actions are for the bot's own community: in a conversation they do nothing
  const { community } = bot
  if (!community || event.conversationId !== undefined) return false
  const communityId = community.id
  switch (action.kind) {
    case 'delete_message': {
      const rights = channelRights(community, channelId, bot.id)
      if (!(rights & ChannelRight.manageMessages)) demandPermission(bot, community, 'manage_messages')
      await node.changes.make(() => withdraw(node, whoMayDelete(node, { communityId, channelId, messageId }, who)))
      return true
    }
    case 'timeout':
      demandPermission(bot, community, 'kick')
      await node.changes.make(() => {
        const other = whoMayTimeOut(node, { communityId, userId }, who)
        timeOut(node, other, { seconds: action.minutes * 60, reason: '' }, who)
      })
      return true
    case 'add_role':
    case 'remove_role': {
      demandPermission(bot, community, 'manage_roles')
      const roleId = Number(withoutSign(action.role))
      const known = community.get(role, String(roleId))
      if (!known) throw new BotMustPause('That role no longer exists.')
      const isGiven = action.kind === 'add_role'
      const hasRole = community.get(member, userId)?.roleIds.includes(roleId)
      if (hasRole === isGiven) return true
      if (!mayGive(community, bot.id, known))
        throw new BotMustPause(`The role "${known.name}" stands above the bot's own.`)
      if (!mayGiveTo(community, bot.id, userId, String(roleId))) throw new StandsAboveBot()
      await node.changes.make(() =>
        giveRole(node, whoMayGiveRole(node, { communityId, userId, roleId }, who), isGiven, who),
      )
      return true
    }
  }
}
