/** Bots as their node stores them. Each also has an account, like a person. */
import { BotKind } from '../../../src/core_bridge/core'
import { bool, bytes, nothing, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { signalKind } from '../../protocol/signals'

/** Holds a row for each bot of the node, under the id of its account. */
export const botsScope = officeScope('bots')

/** Holds the values of one bot, and what it has to do later. */
export const memoryScope = (botId: string) => officeScope(`bots/${botId}`)

export const Bot = growing({
  communityId: field(1, text),
  /** `node` for a bot that is made of blocks: the node runs its rules. */
  kind: field(2, BotKind),
  /** The secrets from which the bot's keys are made. External bots have none here, since the node doesn't write for them. */
  accountSecret: field(3, bytes),
  deviceId: field(4, text),
  signSecret: field(5, bytes),
  sealSecret: field(6, bytes),
  /** Only of bots that are made of blocks. */
  rules: field(7, text),
  isOn: field(8, bool),
  /** Why the bot is paused; empty if it isn't. */
  error: field(9, text),
  /** The channel in which a webhook posts. */
  channelId: field(10, text),
  /** The digest of the secret in a webhook's address, or in the token of an API bot. */
  secretDigest: field(11, bytes),
  /** Signs events that are sent to `eventsAddress`. Their receiver has the same secret. */
  signingSecret: field(12, text),
  eventsAddress: field(13, text),
  /** Only of API bots: whether people may begin a conversation with the bot. */
  takesMessages: field(14, bool),
  /**
   * The account that answers for the bot: the one that created it, or the last one that got a new secret for it. This secret
   * stops working when the account may no longer manage bots. Empty for bots of versions that didn't store this.
   */
  holderId: field(15, text),
  /** The account that set `eventsAddress`. Events end when it may no longer manage bots. */
  listenerId: field(16, text),
})
export type Bot = Value<typeof Bot>
export const bot = kind(110, 'node', Bot)

/**
 * A value that a bot has set. Its id is made of the value's name and the member's id, which is empty for the community's own.
 */
export const botValue = kind(111, 'node', growing({ value: field(1, text) }))

/** What a bot has to do later: continue a run of its rules, or send `text` as a direct message to the member of the event. */
export const Pending = growing({
  /** When. 0 for a message that waits until its receiver has joined the conversation. */
  at: field(1, u64),
  /** The line to continue with. */
  index: field(2, u32),
  text: field(3, text),
  /** The event that led to this, as JSON. */
  event: field(4, text),
})
export type Pending = Value<typeof Pending>
export const pending = kind(112, 'node', Pending)

export const isWaitingRun = ({ text }: Pending) => text === ''
export const waitsForReceiver = ({ at }: Pending) => at === 0

/** Tells the pages of a community that one of its bots has changed. Only the node can send it. */
export const botsChanged = signalKind(50, nothing, { right: 0 })

/** Tells an external bot that somebody has pressed a button under one of its messages. */
export const pressed = signalKind(51, growing({ messageId: field(1, text), label: field(2, text) }))

export const mostBots = 50
/** Bots that one account may have, in all communities of a node together. */
export const mostBotsOfAccount = 100
export const longestName = 32
/** Reminders that a bot keeps for one member. */
export const mostReminders = 20
/** How many runs of a bot's rules may wait. Further ones end at their "wait": each message may set off dozens. */
export const mostWaitingRuns = 1000
/** Messages that a bot keeps for people who haven't joined its conversation yet. */
export const mostUndelivered = 500
