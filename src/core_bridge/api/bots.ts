/** Bots made of blocks, webhooks and bots that are programs, with their commands and buttons. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'

/** "node" is a bot from blocks, "external" a program with the bot library, "api" a program that uses the server over http. */
export const BotKind = oneOf('node', 'webhook', 'external', 'api')
export type BotKind = Value<typeof BotKind>

export const BotView = record('BotView', {
  id: text,
  name: text,
  kind: BotKind,
  running: bool, // bot from blocks: it is switched on
  error: text, // bot from blocks: why it is paused; empty: no error
  connected: bool, // the bot's program is connected, or the bot from blocks runs; always true for api bots
  rules: text, // bot from blocks: its rule text
  unused8: unused(optional(text)),
  webhookChannel: text, // webhook: name of the channel it posts into
  unused10: unused(list(text)),
  readableChannels: list(text), // names of the channels that it reads
  unused12: unused(text),
  unused13: unused(u64),
  apiEvents: text, // api bot: address that gets its events; may be empty
  apiError: text, // api bot: error text of the delivery; may be empty
  dmsAllowed: bool, // api bot: accepts direct messages
})
export type BotView = Value<typeof BotView>

export const ApiBotSecretsView = record('ApiBotSecretsView', {
  botId: text,
  token: text, // access token of the bot's program
  signingSecret: text, // secret that signs the bot's events
  address: text, // address to which the bot's program talks
})
export type ApiBotSecretsView = Value<typeof ApiBotSecretsView>

export const ExternalBotView = record('ExternalBotView', {
  botId: text,
  credential: text, // the bot's credential, shown once
})
export type ExternalBotView = Value<typeof ExternalBotView>

export const WebhookView = record('WebhookView', {
  botId: text,
  url: text, // the webhook's address, shown once
})
export type WebhookView = Value<typeof WebhookView>

export const ChannelChoice = record('ChannelChoice', {
  channelId: text,
  name: text,
  allowed: bool, // the bot may read the channel
})
export type ChannelChoice = Value<typeof ChannelChoice>

export const TemplateView = record('TemplateView', {
  id: text, // such as "welcome"
  name: text, // name when the id has no localised one
  description: text, // description when the id has no localised one
  rules: text, // its rule text
})
export type TemplateView = Value<typeof TemplateView>

/** In a rule text, two lines about the bot come first. So the block with index 0 is line 3. */
export const TestRunView = record('TestRunView', {
  matched: list(u32), // lines of the rule text whose blocks matched
  actions: list(text), // what the bot would do, one line each
  note: optional(text), // limit that stopped the run; absent: none
})
export type TestRunView = Value<typeof TestRunView>

export const ProblemView = record('ProblemView', {
  line: u32, // line of the rule text, see `TestRunView`
  message: text,
})
export type ProblemView = Value<typeof ProblemView>

export const FlowText = record('FlowText', {
  text: text, // the rule text
  problems: list(ProblemView), // problems found
  neededPermissions: list(text), // permission keys that the rules need
})
export type FlowText = Value<typeof FlowText>

export const FlowCheck = record('FlowCheck', {
  blocks: optional(text), // the rules as block document (JSON); absent: not possible
  problems: list(ProblemView), // problems found
  neededPermissions: list(text), // permission keys that the rules need
})
export type FlowCheck = Value<typeof FlowCheck>

export const CommandView = record('CommandView', {
  name: text, // command word without "/"
  description: text, // what the command does
  args: text, // hint for what follows the command; may be empty
  botName: text, // name of the bot that offers it
})
export type CommandView = Value<typeof CommandView>

export const ButtonView = record('ButtonView', {
  id: text,
  label: text, // the button's text
})
export type ButtonView = Value<typeof ButtonView>

export const addExternalBot = asyncOperation(4, { communityId: text, name: text }, ExternalBotView)
export const apiBotsAvailable = asyncOperation(7, { communityId: text }, bool)
export const blockSummary = syncOperation(17, { block: text }, text)
export const botChannels = asyncOperation(19, { communityId: text, botId: text }, list(ChannelChoice))
export const botCommands = asyncOperation(20, { communityId: text, channelId: text }, list(CommandView))
export const botTemplates = syncOperation(21, {}, list(TemplateView))
export const botTest = asyncOperation(
  22,
  {
    communityId: text,
    rules: text,
    eventKind: text,
    text: text,
    unused5: unused(bool),
    line: u32, // selected line of the rule text, which decides whose timer fires
    unused7: unused(text),
  },
  TestRunView,
)
/** Forgets the values that test runs have stored. */
export const botTestReset = syncOperation(23, {}, nothing)
export const bots = asyncOperation(24, { communityId: text }, list(BotView))
export const createApiBot = asyncOperation(56, { communityId: text, name: text }, ApiBotSecretsView)
export const createNodeBot = asyncOperation(61, { communityId: text, rules: text }, text)
export const createWebhook = asyncOperation(63, { communityId: text, channelId: text, name: text }, WebhookView)
export const flowCheck = syncOperation(97, { rules: text }, FlowCheck)
export const flowText = syncOperation(98, { blocks: text }, FlowText, { canFail: true })
export const pressButton = asyncOperation(
  211,
  { communityId: text, channelId: text, messageId: text, buttonId: text },
  nothing,
)
export const removeBot = asyncOperation(224, { communityId: text, botId: text }, nothing)
export const resetApiBotToken = asyncOperation(233, { communityId: text, botId: text }, ApiBotSecretsView)
export const resetWebhookUrl = asyncOperation(236, { communityId: text, botId: text }, text)
export const saveBot = asyncOperation(241, { communityId: text, botId: text, rules: text, running: bool }, nothing)
export const setApiBotDms = asyncOperation(257, { communityId: text, botId: text, dmsAllowed: bool }, nothing)
export const setApiBotEventsUrl = asyncOperation(258, { communityId: text, botId: text, address: text }, nothing)
export const setBotChannelAccess = asyncOperation(
  262,
  { communityId: text, botId: text, channelId: text, allowed: bool },
  nothing,
)
