/**
 * The node's operations for a community's bots: adding, changing and removing them. Whoever adds a bot or renews its secret is
 * its holder, and whoever sets the address for its events its listener. If they may no longer manage bots, the secret no longer
 * works, or the events end.
 */
import * as core from '../../../src/core_bridge/core'
import { decode } from '../../../src/core_bridge/wire'
import { ChannelRight, type Community, mayInChannel, rankOf, withOverwrite } from '../../model/community'
import { channelScope } from '../../model/kind'
import { Content, channel, profile } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import {
  type Guard,
  type Inside,
  type OfCommunity,
  unlessInTimeout,
  whoMay,
  whoOwns,
  whoSeesChannel,
} from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand, refuse } from '../../node/rules'
import { findMessage } from '../messages/writing'
import { ApiBot } from './api_bot'
import { BlocksBot } from './blocks_bot'
import { admitBot, openApiBot, openWebhook } from './bot_operations'
import { addBot, addExternalBot, changeBot, deleteBot, findBot, saveRules, storedBots } from './bot_rows'
import { bots } from './bots'
import { longestRules } from './language/editing'
import { readRules } from './language/flow'
import type { BotEvent } from './language/world'
import { longestName } from './model'
import { whyRevoked } from './secrets'

const pressesAMinute = 60

const botName = (name: string) => checkedName(name, longestName, `A name is 1 to ${longestName} characters.`)

interface OfBot extends OfCommunity {
  readonly botId: string
}
interface ManagedBot extends Inside {
  readonly botId: string
}

/**
 * Refuses bots that stand above the member, since a bot's rules can do all that the bot may do. `botId` is empty for a new bot.
 */
const whoManagesBot: Guard<OfBot, ManagedBot> = (node, asked, who) => {
  const { community } = whoMay('manageBots')(node, asked, who)
  const { botId } = asked
  const rank = rankOf(community, botId)
  // if everyone's role has the right to manage bots, managers can have rank 0 too: they may change bots of rank 0
  demand(rank === 0 || rank < rankOf(community, who.accountId), "target's role is not below yours")
  if (botId !== '') findBot(node, community, botId)
  return { community, botId }
}

/** Refuses members in a timeout, who could otherwise write through a bot. */
const whoAddsBots = unlessInTimeout(whoMay('manageBots'))
const whoChangesBot: typeof whoManagesBot = unlessInTimeout((node, asked, who) => {
  const managed = whoManagesBot(node, asked, who)
  const { community, botId } = managed
  const sees = (userId: string, channelId: string) => mayInChannel(community, channelId, userId, ChannelRight.view)
  // by the bot's rules or program they could read there
  const hidden = [...community.all(channel).keys()].filter((channelId) => !sees(who.accountId, channelId))
  demand(!hidden.some((channelId) => sees(botId, channelId)))
  return managed
})

/** Only the owner decides what the server can read. */
const whoLetsRead = whoOwns('Only the owner can let a bot on the server read an encrypted channel.')

export const serveBots = (node: HomeNode) => {
  const runningBots = bots(node)

  /** Encrypted text channels. Bots on the server can read them only if the owner lets them. */
  const encryptedChannels = (community: Community) =>
    [...community.all(channel)].filter(([, { encrypted, isVoice }]) => encrypted && !isVoice)

  const eventsError = (botId: string) => {
    const runningBot = runningBots.find(botId)
    return runningBot instanceof ApiBot ? runningBot.error : ''
  }

  node.answer(core.bots, whoMay('manageBots'), (_args, { community }) =>
    storedBots(node)
      .of(community.id)
      .map(([id, stored]) => ({
        id,
        name: community.get(profile, id)?.profile.name ?? '',
        kind: stored.kind,
        running: stored.isOn,
        error: stored.error || whyRevoked(node, stored),
        // the program of an API bot keeps no connection that could be lost
        connected: stored.kind === 'api' || runningBots.find(id) !== undefined,
        rules: stored.rules,
        webhookChannel: community.get(channel, stored.channelId)?.name ?? '',
        readableChannels: encryptedChannels(community).flatMap(([, { name, serverReaders }]) =>
          serverReaders.includes(id) ? name : [],
        ),
        apiEvents: stored.eventsAddress,
        apiError: eventsError(id),
        dmsAllowed: stored.takesMessages,
      })),
  )

  const setReadAccess = (
    community: Community,
    channelId: string,
    botId: string,
    allowed: boolean,
    { accountId }: SignedIn,
  ) => {
    const row = community.get(channel, channelId) ?? refuse('That channel no longer exists.')
    const others = row.serverReaders.filter((id) => id !== botId)
    const serverReaders = allowed ? [...others, botId] : others
    node.rows.put(channelScope(community.id, channelId), channel, channelId, { ...row, serverReaders })
    const entry = { action: 'bot_access' as const, memberId: botId, channelId, number: allowed ? 1 : 0 }
    node.log(community.id, accountId, entry)
  }

  /**
   * Called when somebody has changed what a bot does. The owner's permission to read encrypted channels was for the bot as it
   * was, so it ends, unless the owner made the change.
   */
  const endReadAccess = (community: Community, botId: string, who: SignedIn) => {
    if (community.isOwner(who.accountId)) return
    for (const [channelId, { serverReaders }] of encryptedChannels(community)) {
      if (serverReaders.includes(botId)) setReadAccess(community, channelId, botId, false, who)
    }
  }

  /** Running bots have their rules in memory. There they may take thirty times their length, also after a restart. */
  const limitRules = (rules: string, who: SignedIn) => {
    demand(rules.length <= longestRules, 'too large')
    node.limitMemory(who, 30 * rules.length)
  }

  node.change(core.createNodeBot, whoAddsBots, ({ rules }, { community }, who) => {
    limitRules(rules, who)
    return addBot(node, community, 'node', botName(readRules(rules).flow?.name || 'Bot'), {
      rules,
      holderId: who.accountId,
    })
  })

  node.answer(core.apiBotsAvailable, whoMay('manageBots'), () => node.settings.hasBots)

  const digestBytes = 32
  /** Running bots have it in memory, also after a restart. */
  const longestSecret = 100

  node.change(openApiBot, whoChangesBot, ({ name, secretDigest, signingSecret }, { community, botId }, who) => {
    const isUsual = signingSecret.length >= digestBytes && signingSecret.length <= longestSecret
    demand(secretDigest.length === digestBytes && isUsual, 'bad key')
    const id = botId || addBot(node, community, 'api', botName(name), { holderId: who.accountId })
    changeBot(node, community, id, { secretDigest, signingSecret, holderId: who.accountId })
    endReadAccess(community, id, who)
    return id
  })

  node.change(core.setApiBotDms, whoChangesBot, ({ dmsAllowed }, { community, botId }) =>
    changeBot(node, community, botId, { takesMessages: dmsAllowed }),
  )

  node.change(core.setApiBotEventsUrl, whoChangesBot, ({ address }, { community, botId }, who) => {
    // programs in the node's own network often have no https
    const protocols = node.settings.botsReachPrivate ? ['https:', 'http:'] : ['https:']
    const isWeb = URL.canParse(address) && protocols.includes(new URL(address).protocol)
    demand(address === '' || (address.length <= 500 && isWeb && new URL(address).username === ''), "That isn't a link.")
    changeBot(node, community, botId, { eventsAddress: address, listenerId: who.accountId })
    endReadAccess(community, botId, who)
  })

  node.change(admitBot, whoAddsBots, ({ profile: signed, consent }, { community }, who) =>
    addExternalBot(node, community, who.accountId, signed, consent),
  )

  node.change(openWebhook, whoChangesBot, ({ name, secretDigest, channelId }, { community, botId }, who) => {
    demand(secretDigest.length === digestBytes, 'bad key')
    if (botId !== '') {
      // other bots may read encrypted channels: `openApiBot` renews their secrets, and ends that access
      demand(findBot(node, community, botId).kind === 'webhook')
      changeBot(node, community, botId, { secretDigest, holderId: who.accountId })
      return botId
    }
    const row = community.get(channel, channelId)
    if (!row || row.encrypted || row.isVoice) return refuse('That channel no longer exists.')
    demand(
      mayInChannel(community, channelId, who.accountId, ChannelRight.send),
      "You can't send messages in this channel.",
    )
    const id = addBot(node, community, 'webhook', botName(name), { channelId, secretDigest, holderId: who.accountId })
    // a webhook may write wherever its creator may, also where other members can't
    if (!mayInChannel(community, channelId, id, ChannelRight.send)) {
      const allow = ChannelRight.view | ChannelRight.send
      const opened = withOverwrite(row, { kind: 'member', targetId: id, allow, deny: 0 })
      node.rows.put(channelScope(community.id, channelId), channel, channelId, opened)
    }
    return id
  })

  node.change(core.saveBot, whoChangesBot, ({ rules, running }, { community, botId }, who) => {
    const isChanged = findBot(node, community, botId).rules !== rules
    if (isChanged) limitRules(rules, who)
    saveRules(node, community, botId, rules, running)
    if (isChanged) endReadAccess(community, botId, who)
  })

  node.remove(core.removeBot, whoManagesBot, (_args, { botId }) => deleteBot(node, botId))

  node.answer(core.botChannels, whoLetsRead, ({ botId }, { community }) =>
    encryptedChannels(community).map(([channelId, { name, serverReaders }]) => ({
      channelId,
      name,
      allowed: serverReaders.includes(botId),
    })),
  )

  node.change(core.setBotChannelAccess, whoLetsRead, ({ botId, channelId, allowed }, { community }, who) => {
    const { kind } = findBot(node, community, botId)
    // webhooks read nothing, and external bots have keys of their own
    demand(kind === 'node' || kind === 'api')
    setReadAccess(community, channelId, botId, allowed, who)
  })

  node.answer(core.botCommands, whoSeesChannel, (_args, { community, channelId }) =>
    runningBots.in(community).flatMap((one) => {
      // bots that can't read this channel wouldn't answer
      const canRead = mayInChannel(community, channelId, one.bot.id, ChannelRight.view)
      if (!(one instanceof BlocksBot) || !canRead) return []
      const botName = community.get(profile, one.bot.id)?.profile.name ?? ''
      return one.commands.map(({ name, description, args }) => ({
        name: name.toLowerCase(),
        description,
        args,
        botName,
      }))
    }),
  )

  node.answer(
    core.pressButton,
    unlessInTimeout(whoSeesChannel),
    async ({ messageId, buttonId }, { community, channelId, scope }, { accountId: memberId }) => {
      node.rates.demand(`${memberId} presses`, pressesAMinute, minuteMs, "you're reacting too fast")
      const known = findMessage(node, scope, messageId) ?? refuse('no such message')
      const runningBot = runningBots.find(known.content.authorId)
      if (!runningBot) return refuse('This bot is busy; try again later.')
      const identity = {
        community,
        channelId,
        kind: known.kind.number,
        id: messageId,
        belongsTo: known.content.threadId,
      }
      const content = await runningBot.bot.open(identity, known.content)
      // ignore buttons that the message doesn't have
      if (!content || !decode(Content, content).buttons.includes(buttonId)) return
      const isConversation = community.about?.kind !== 'community'
      const press: BotEvent = {
        kind: 'button',
        memberId,
        // lets the bot write to this person directly
        askedBy: memberId,
        channelId,
        messageId,
        text: buttonId,
        ...(isConversation && { conversationId: community.id }),
      }
      runningBot.hear(async () => press)
    },
  )
}
