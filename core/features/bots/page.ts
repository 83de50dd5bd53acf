/** The page's operations for bots. Rules are checked and tested in the page; the node does everything else. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { make } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { channelsInOrder } from '../../model/community'
import { digest, randomBytes, Signer } from '../../model/keys'
import { channelScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { Profile, signProfile } from '../../model/profile'
import { channel, member, newChannel } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import { newDevice } from '../../page/own_device'
import type { Session } from '../../page/session'
import { serveVerdict } from '../../page/verdicts'
import { admitBot, joinPurpose, openApiBot, openWebhook } from './bot_operations'
import { base64Url, writeCredential } from './credential'
import { checkRules, rulesFromBlocks, summaryOf } from './language/editing'
import { Rehearsal } from './language/rehearsal'
import { templates } from './language/templates'
import { botsChanged, pressed } from './model'

/** The test mode with the values that tested rules have set, until the person resets it. */
const testMode = part((_session: Session) => ({ rehearsal: new Rehearsal() }))

/** Makes screens reload a community's bots and their commands when the node says that these have changed. */
export const listenForBots = (session: Session) => {
  // The signal's scope becomes part of the event's name, so a change in one community doesn't
  // reload the bots of another.
  session.signals.on(botsChanged, ({ scope }) => session.events.emit(`bots:${scope}`))
}

/** A secret that is shown once, and its digest for the node. */
const newSecret = async () => {
  // The digest is taken of the encoded text and not of the 32 bytes, because botWithSecret hashes
  // the text exactly as a program sends it.
  const secret = base64Url(randomBytes(32))
  return { secret, secretDigest: await digest(new TextEncoder().encode(secret)) }
}

/** Creates the account of an external bot, with one device. Its profile can't change, since nobody keeps the account's key. */
const newExternalBot = async (homeServer: string, name: string) => {
  const signer = await Signer.from(randomBytes(32))
  const { listed, signSecret, sealSecret } = await newDevice()
  const devices = [{ ...listed, name: '' }]
  // The account and its single device get the same time. The device's name was blanked above,
  // after the spread, so that it replaces any name that newDevice gave.
  const fields = { accountKey: signer.publicKey, number: 1, name, homeServer, createdAt: listed.addedAt, devices }
  return { profile: await signProfile(signer, make(Profile, fields)), deviceId: listed.id, signSecret, sealSecret }
}

/**
 * What the operations that create a bot and those that renew its secret have in common.
 */
interface OfBot {
  readonly communityId: string
  /** Missing for a new bot. */
  readonly botId?: string
  readonly name?: string
}

/**
 * Operations that need no work in the page are forwarded. The others are served here, because they
 * make secrets, sign something or run rules in the page.
 */
export const serveBots = (table: OperationTable<Session>) => {
  forwardToCommunity(
    table,
    core.bots,
    core.apiBotsAvailable,
    core.createNodeBot,
    core.setApiBotDms,
    core.setApiBotEventsUrl,
    core.saveBot,
    core.botChannels,
    core.botCommands,
  )
  serveVerdict(table, core.removeBot, {
    about: ({ botId }) => `bot ${botId}`,
    // The removal is repeated only while the community still has a member row for the bot;
    // otherwise there is nothing left to remove.
    repeatAfterRestore: (args, community) => (community.get(member, args.botId) ? undefined : args),
  })
  serveVerdict(table, core.setBotChannelAccess, {
    // Access is decided for each channel, so the channel is part of the text: `bot b1 c1` and `bot
    // b1 c2` are separate, and neither equals the `bot b1` of a removal.
    about: ({ botId, channelId }) => `bot ${botId} ${channelId}`,
    repeatAfterRestore: (args, community) => {
      const { serverReaders } = community.get(channel, args.channelId) ?? newChannel
      // A grant is never repeated. A withdrawal is repeated if the bot is still among the
      // channel's readers.
      return args.allowed || serverReaders.includes(args.botId) ? undefined : args
    },
  })

  const createOrRenewWebhook = async (session: Session, args: OfBot & { readonly channelId?: string }) => {
    const node = session.keeper(args.communityId)
    const { secret, secretDigest } = await newSecret()
    // An empty `botId` asks for a new bot, and one from `args` replaces it. The digest comes last,
    // so nothing in `args` can override it.
    const botId = await node.change(openWebhook, { botId: '', channelId: '', name: '', ...args, secretDigest })
    // The address can only be put together here, since the node gets the digest and not the
    // secret.
    return { botId, url: `${node.copy.address}/hooks/${botId}/${secret}` }
  }
  table.serve(core.createWebhook, (args, session) => createOrRenewWebhook(session, args))
  table.serve(core.resetWebhookUrl, async (args, session) => (await createOrRenewWebhook(session, args)).url)

  const createOrRenewApiBot = async (session: Session, args: OfBot) => {
    const node = session.keeper(args.communityId)
    const { secret, secretDigest } = await newSecret()
    // Unlike the token's secret, this one goes to the node as it is, because the node signs events
    // with it. Renewing the token makes a new one too, so the bot's program needs both new values.
    const { secret: signingSecret } = await newSecret()
    const botId = await node.change(openApiBot, { botId: '', name: '', ...args, secretDigest, signingSecret })
    return { botId, token: `${botId}.${secret}`, signingSecret, address: `${node.copy.address}/bot` }
  }
  table.serve(core.createApiBot, (args, session) => createOrRenewApiBot(session, args))
  table.serve(core.resetApiBotToken, (args, session) => createOrRenewApiBot(session, args))

  table.serve(core.addExternalBot, async ({ communityId, name }, session) => {
    const node = session.keeper(communityId)
    const { profile, ...keys } = await newExternalBot(node.copy.address, name)
    const signer = await Signer.from(keys.signSecret)
    // The device's key signs the community's id, so this consent doesn't fit any other community.
    const consent = await signer.sign(joinPurpose, new TextEncoder().encode(communityId))
    const botId = await node.change(admitBot, { communityId, profile, consent })
    // The node was given the profile and the consent. The device's secrets leave the page only in
    // this credential.
    return { botId, credential: await writeCredential({ node: node.copy.address, profile, ...keys }) }
  })

  table.serve(core.pressButton, async (args, session) => {
    const { communityId, channelId, messageId, buttonId: label } = args
    const { node, community, channel } = session.channel(communityId, channelId)
    const authorId = channel.get(messageId)?.authorId ?? ''
    // An author who is no longer a member has no `botKind`, so such a press goes to the node as
    // well, which decides about it.
    if (community.get(member, authorId)?.botKind !== 'external') return node.ask(core.pressButton, args)
    // the node doesn't run this bot: its program gets a signal
    const scope = channelScope(communityId, channelId)
    const reached = await session.signals.send(node, pressed, scope, { messageId, label }, authorId)
    // The signal reached no program of the bot, so the person has to learn that the press had no
    // effect.
    if (reached === 0) throw new CoreError('This bot is busy; try again later.')
  })

  table.serve(core.botTemplates, () => templates)
  table.serve(core.flowCheck, ({ rules }) => checkRules(rules))
  table.serve(core.flowText, ({ blocks }) => rulesFromBlocks(blocks))
  table.serve(core.blockSummary, ({ block }) => summaryOf(block))

  table.serve(core.botTest, ({ communityId, rules, ...attempt }, session) => {
    const { community } = session.community(communityId)
    const known = community.get(member, session.me)
    // The first channel in order that isn't a voice channel: with voice, general and random in
    // this order, the test takes place in general.
    const [place] = channelsInOrder(community).filter(([, { isVoice }]) => !isVoice)
    if (!place) throw new CoreError('the community has no text channel')
    const [channelId, { name: channelName }] = place
    // The person who tests plays the member who sets off the rules. Their real name, roles and
    // joining time are used, so conditions on these give the result that this person would get.
    return testMode(session).rehearsal.try(rules, attempt, {
      memberId: session.me,
      name: nameIn(community, session.me),
      roleIds: known?.roleIds ?? [],
      joinedAt: known?.joinedAt ?? 0,
      channelId,
      channelName,
    })
  })

  table.serve(core.botTestReset, (_args, session) => {
    // Only the rehearsal in the kept object is replaced. The next test reads it from there and
    // starts without the values set before.
    testMode(session).rehearsal = new Rehearsal()
  })
}
