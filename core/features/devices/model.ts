/** Operations and rows for linking an account's devices, and for copying the message history from one to another. */
import { bytes, list, nothing, oneOf, optional, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing, textUpTo } from '../../model/growing'
import { kind } from '../../model/kind'
import { Device, SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

/** How long a code works. */
export const linkLastsMs = 10 * 60_000
/** How many bytes a new device may leave in a box. It hasn't signed in yet. */
export const largestNewcomer = 4096
/** After this time without news, the node answers a waiting device, which then asks again. */
export const waitMs = 8000

/** What a new device leaves in the box, sealed with the code. */
export const Newcomer = growing({ device: field(1, Device), oneTimeKey: field(2, bytes) })

/**
 * What the new device gets: the entropy of the recovery words, which is sealed once more with a key of both one-time keys, and
 * the account's profile as the old device knows it.
 */
export const Welcome = growing({
  oneTimeKey: field(1, bytes),
  words: field(2, bytes),
  profile: field(3, optional(SignedProfile)),
})

/** Opens a box in the node's memory. Its name is derived from the code. */
export const openLinkBox = nodeOperation(1302, 'openLinkBox', { box: field(1, text) }, nothing)

/** What a new device has left in the box; undefined if there is nothing yet. */
export const findNewcomer = nodeOperation(1303, 'findNewcomer', { box: field(1, text) }, optional(bytes))

export const welcomeNewcomer = nodeOperation(
  1304,
  'welcomeNewcomer',
  { box: field(1, text), welcome: field(2, bytes) },
  nothing,
)

export const closeLinkBox = nodeOperation(1305, 'closeLinkBox', { box: field(1, text) }, nothing)

/**
 * Asked by a new device, which hasn't signed in: leaves its keys in the box. The answer is what the old device has left for it,
 * if there is anything yet.
 */
export const leaveInLinkBox = nodeOperation(
  1306,
  'leaveInLinkBox',
  { box: field(1, text), newcomer: field(2, bytes) },
  optional(bytes),
)

/** The messages of a channel that the giving device has, from the first to the last. */
const ChannelHistory = growing({
  scope: field(1, text),
  from: field(2, u64),
  upTo: field(3, u64),
  count: field(4, u32),
})
export type ChannelHistory = Value<typeof ChannelHistory>

const HistoryState = oneOf('waiting', 'running', 'done', 'cancelled', 'failed')

/** A new device's task to copy the message history. The row has the id of that device. */
export const HistoryTask = growing({
  /** The device that gives the history, and its name. */
  from: field(1, text),
  fromName: field(2, text),
  state: field(3, HistoryState),
  /** In messages. */
  done: field(4, u32),
  total: field(5, u32),
  error: field(6, text),
  channels: field(7, list(ChannelHistory)),
  /** The pictures to copy, in bytes. */
  pictureBytes: field(8, u64),
  startedAt: field(9, u64),
  /**
   * The address of a node that was away when the device was added. The device has copied from there without the keys, so it has
   * to resync.
   */
  lateNode: field(10, text),
})
export type HistoryTask = Value<typeof HistoryTask>
export const historyTask = kind(10, 'account', HistoryTask)

export const isActive = ({ state }: Pick<HistoryTask, 'state'>) => state === 'waiting' || state === 'running'

export const offerHistory = nodeOperation(
  1307,
  'offerHistory',
  { deviceId: field(1, text), copy: field(2, HistoryTask) },
  nothing,
)

/** Reports the progress of a task. Either device can also stop it. Once it has ended, reports are ignored. */
export const tellHistory = nodeOperation(
  1308,
  'tellHistory',
  { deviceId: field(1, text), state: field(2, HistoryState), done: field(3, u32), error: field(4, textUpTo(1000)) },
  nothing,
)
