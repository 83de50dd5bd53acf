/** Bots as their node keeps them, beside the accounts that they have like everybody else. */
import { BotKind } from '../../../src/core_bridge/core'
import { bool, bytes, nothing, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { signalKind } from '../../protocol/signals'

/** All bots of a node; their rows have the ids of their accounts. */
export const botsScope = officeScope('bots')

/** What one bot remembers. */
export const memoryScope = (botId: string) => officeScope(`bots/${botId}`)

export const Bot = growing({
  communityId: field(1, text),
  kind: field(2, BotKind),
  /** The node writes for all but external bots: their secrets, from which the keys are made. */
  accountSecret: field(3, bytes),
  deviceId: field(4, text),
  signSecret: field(5, bytes),
  sealSecret: field(6, bytes),
  /** Of a bot from blocks. */
  rules: field(7, text),
  isOn: field(8, bool),
  /** Why it is paused. */
  error: field(9, text),
  /** Where a webhook posts. */
  channelId: field(10, text),
  /** The digest of what its address or program must name. */
  secretDigest: field(11, bytes),
  /** What events are signed with, which their receiver must know too. */
  signingSecret: field(12, text),
  eventsAddress: field(13, text),
  takesMessages: field(14, bool),
  /** Who made it, or was shown its secret since; empty for bots from before this was kept. */
  holderId: field(15, text),
  /** Who chose the address that events go to. */
  listenerId: field(16, text),
})
export type Bot = Value<typeof Bot>
export const bot = kind(110, 'node', Bot)

/** A value that a bot set; its id is that of the key and of whom it belongs to. */
export const botValue = kind(111, 'node', growing({ value: field(1, text) }))

/** What a bot does later: it goes on with a run that waits, or says something to somebody. */
export const Pending = growing({
  /** Without a time it waits for somebody who was asked into a conversation. */
  at: field(1, u64),
  /** The line to go on with; of something to say, its text. */
  index: field(2, u32),
  text: field(3, text),
  /** What happened then. */
  event: field(4, text),
})
export type Pending = Value<typeof Pending>
export const pending = kind(112, 'node', Pending)

/** The node says so to a community whose bots do something else from now on. */
export const botsChanged = signalKind(50, nothing, { right: 0 })

/** A press of a button goes to the external bot that made it. */
export const pressed = signalKind(51, growing({ messageId: field(1, text), label: field(2, text) }))

export const mostBots = 50
/** That one account holds, in all communities of a node. */
export const mostHeld = 100
export const longestName = 32
export const mostReminders = 20
/** What a bot has to say to people who haven't come into its conversation yet. */
export const mostUnheard = 500
