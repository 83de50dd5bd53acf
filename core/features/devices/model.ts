/** How an account's devices find each other, and what they tell of the message history that one gives to another. */
import { bytes, list, nothing, oneOf, optional, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { Device, SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

/** How long a code works. */
export const linkLastsMs = 10 * 60_000
/** What somebody may leave in a box whom the node doesn't know yet. */
export const mostLeft = 4096
/** How long the node keeps a question open while there is nothing to tell. */
export const waitMs = 8000

/** What a new device leaves in the box, sealed with the code. */
export const Newcomer = growing({ device: field(1, Device), once: field(2, bytes) })

/**
 * What it gets: the recovery words' entropy, sealed with what both one-time keys agree on as well, and the account as the old
 * device knows it.
 */
export const Welcome = growing({
  once: field(1, bytes),
  words: field(2, bytes),
  profile: field(3, optional(SignedProfile)),
})

/** Opens a box in the node's memory, by a name that only the code tells. */
export const openLinkBox = nodeOperation(1302, 'openLinkBox', { box: field(1, text) }, nothing)

/** What a new device left in it; nothing when none has come yet. */
export const findNewcomer = nodeOperation(1303, 'findNewcomer', { box: field(1, text) }, optional(bytes))

export const welcomeNewcomer = nodeOperation(
  1304,
  'welcomeNewcomer',
  { box: field(1, text), welcome: field(2, bytes) },
  nothing,
)

export const closeLinkBox = nodeOperation(1305, 'closeLinkBox', { box: field(1, text) }, nothing)

/** Asked by a new device, which hasn't signed in: leaves something in the box and answers what it gets for it, if anything yet. */
export const leaveInLinkBox = nodeOperation(
  1306,
  'leaveInLinkBox',
  { box: field(1, text), newcomer: field(2, bytes) },
  optional(bytes),
)

/** A channel's messages, from the first to the last that the giving device had. */
const ChannelHistory = growing({
  scope: field(1, text),
  from: field(2, u64),
  upTo: field(3, u64),
  count: field(4, u32),
})
export type ChannelHistory = Value<typeof ChannelHistory>

const HistoryState = oneOf('waiting', 'running', 'done', 'cancelled', 'failed')

/** Message history on its way to a new device, after which the row is named. */
export const HistoryCopy = growing({
  /** The device that gives it, and its name. */
  from: field(1, text),
  fromName: field(2, text),
  state: field(3, HistoryState),
  /** In messages. */
  done: field(4, u32),
  total: field(5, u32),
  error: field(6, text),
  channels: field(7, list(ChannelHistory)),
  /** So many bytes of pictures go along. */
  pictureBytes: field(8, u64),
  startedAt: field(9, u64),
  /** Its node was away when the device came, which has copied from there without the keys. */
  lateNode: field(10, text),
})
export type HistoryCopy = Value<typeof HistoryCopy>
export const historyCopy = kind(10, 'account', HistoryCopy)

export const isActive = ({ state }: Pick<HistoryCopy, 'state'>) => state === 'waiting' || state === 'running'

export const offerHistory = nodeOperation(
  1307,
  'offerHistory',
  { deviceId: field(1, text), copy: field(2, HistoryCopy) },
  nothing,
)

/** How far the copying is. Once it has ended nothing changes that: either device may stop it. */
export const tellHistory = nodeOperation(
  1308,
  'tellHistory',
  { deviceId: field(1, text), state: field(2, HistoryState), done: field(3, u32), error: field(4, text) },
  nothing,
)
