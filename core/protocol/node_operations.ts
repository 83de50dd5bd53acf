/** What the core's page half asks a node, beside the application's own operations. */
import { CommunityKind } from '../../src/core_bridge/core'
import {
  bool,
  bytes,
  emptyOf,
  encode,
  list,
  nothing,
  oneOf,
  optional,
  settled,
  text,
  u8,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { field, growing, PublicKey, SealedSecret, Signature } from '../model/growing'
import { Past, Starts } from '../model/past'
import { SignedProfile } from '../model/profile'
import { KeyBox, SealedKey } from '../model/rows'
import { nodeOperation } from './node_operation'

/**
 * Increase it if a change makes pages and nodes misunderstand each other; new fields and operations never do. Pages and nodes
 * with different numbers refuse each other.
 */
export const protocolVersion = 1

/** The refusal of a node whose disk is full. */
export const nodeDiskFull = "This node's disk is full. Whoever runs it has to make some room."

/**
 * The first question on every connection. The node answers with a challenge, which the device signs together with the node's
 * address. All versions must understand this operation: add only fields that others can ignore.
 */
export const hello = nodeOperation(
  1001,
  'hello',
  { version: field(1, u32) },
  growing({ challenge: field(1, bytes), version: field(2, u32) }),
)

export const signInPurpose = (address: string) => `velwyn sign-in ${address}`

/**
 * Signs a device in, and stores its account's profile if that is new or newer. Returns the node's profile of the account if
 * that is the newer one.
 */
export const signIn = nodeOperation(
  1002,
  'signIn',
  { profile: field(1, SignedProfile), deviceId: field(2, text), signature: field(3, bytes) },
  optional(SignedProfile),
)

/** The refusal for a device that its account has removed. */
export const deviceRemoved = 'DEVICE_REMOVED: this device was removed from the account'

/** The profile of an account whose home is this node. It is needed to restore the account from its recovery words. */
export const findProfile = nodeOperation(1003, 'findProfile', { accountId: field(1, text) }, optional(SignedProfile))

/** Sends another person's newest profile to a node that may have an older one. */
export const bringProfile = nodeOperation(1030, 'bringProfile', { person: field(1, SignedProfile) }, nothing)

/** What a page has of a scope: its history since the birth `from`, and all other rows. */
const CopyStart = settled({ scope: text, from: u64 })

export const NewRow = settled({ kind: u8, id: text, value: optional(bytes), born: u64, changed: u64 })
export type NewRow = Value<typeof NewRow>
const NewRows = list(NewRow)

const encodedRows = new WeakMap<readonly NewRow[], Uint8Array>()

/** Encodes rows once and remembers the bytes, for rows that are sent to many pages. */
export const encodeOnce = (rows: readonly NewRow[]) => {
  encodedRows.set(rows, encode(NewRows, rows))
  return rows
}

const CachedRows: typeof NewRows = {
  ...NewRows,
  write(out, rows) {
    const encoded = encodedRows.get(rows)
    if (encoded) out.raw(encoded)
    else NewRows.write(out, rows)
  },
}

const ScopeNews = growing({
  scope: field(1, text),
  /** The scope is sent anew: the page forgets what it had of it. More of its rows may follow in later answers. */
  isFull: field(2, bool),
  /** The page has the scope's history since this birth. */
  from: field(3, u64),
  rows: field(4, CachedRows),
  /**
   * The number of members, if most of them are still to be sent after everything else; 0 once all were sent. For a channel, 1
   * while other rows than messages are still to be sent.
   */
  members: field(5, u32),
})
export type ScopeNews = Value<typeof ScopeNews>

/** Something that is passed on and never stored, for example who is typing. */
export const Signal = growing({
  /** Which signal it is. */
  number: field(1, u32),
  scope: field(2, text),
  /** The account and device that it comes from, as they signed in. */
  from: field(3, text),
  device: field(4, text),
  content: field(5, bytes),
})
export type Signal = Value<typeof Signal>

/**
 * Passes signals on to those who have the scope open, or to one account or device among them. Returns for each signal to how
 * many pages it was sent.
 */
export const passSignals = nodeOperation(
  1010,
  'passSignals',
  {
    signals: field(
      1,
      list(growing({ number: field(1, u32), scope: field(2, text), to: field(3, text), content: field(4, bytes) })),
    ),
  },
  list(u32),
)

/** Empty for somebody who is offline. */
const ShownStatus = oneOf('', 'online', 'idle', 'dnd', 'invisible')
export type ShownStatus = Value<typeof ShownStatus>

const NamedKey = growing({ id: field(1, text), key: field(2, SealedKey) })

const News = growing({
  /** The node's clock. */
  now: field(1, u64),
  /** The number of the node's latest change. */
  latest: field(2, u64),
  /** The page now has every change up to `latest`. */
  complete: field(3, bool),
  /** Scopes that the account may no longer read. */
  closed: field(4, list(text)),
  /** Accounts, then communities, then channels: each scope needs the ones before it. */
  scopes: field(5, list(ScopeNews)),
  signals: field(6, list(Signal)),
  /** People whose status has changed. It is empty if they are offline. */
  statuses: field(7, list(growing({ userId: field(1, text), status: field(2, ShownStatus) }))),
  /** Keys of large channels with which rows in this answer are sealed. They contain only boxes that the device can open. */
  keys: field(8, list(NamedKey)),
  /** The node's latest starts, in the first answer on a connection. Pages keep them for `Copied.past`. */
  starts: field(9, Starts),
  /**
   * The page's copy and the node differ since this number, because the node was restored from a backup. The page has to resync,
   * and the answer contains nothing else.
   */
  divergedAt: field(10, optional(u64)),
})
export type News = Value<typeof News>
export const noNews = emptyOf(News)

/** What a page has of a node, and how the node should continue. */
const Copied = growing({
  /** The page has every change up to this one. */
  after: field(1, u64),
  copies: field(2, list(CopyStart)),
  /** By this the node finds out whether it was restored from a backup since (`model/past.ts`). */
  past: field(3, optional(Past)),
  /** The node has to send every scope in full. */
  needsAll: field(4, bool),
  /** Scopes of which the page has skipped news or lacks members: they are sent in full. */
  skipped: field(5, list(text)),
  /** The node may send large communities and channels in parts, with the members after everything else. */
  membersLater: field(6, optional(bool)),
})
export type Copied = Value<typeof Copied>

/**
 * Asks for everything that has changed since the last answer. The node answers as soon as there is something. The first
 * question on a connection says what the page has.
 */
export const news = nodeOperation(1004, 'news', { start: field(1, optional(Copied)) }, News)

/**
 * The number of the answer to `news`, counted on this connection, that contains every change up to now. After a change of its
 * own a page waits for that answer, so that its copy has the change.
 */
const NewsNumber = u32

/** What a page wants of a channel beyond its copy. */
const Wanted = growing({
  scope: field(1, text),
  /** How many older messages to send. The copy then begins with these. */
  older: field(2, u32),
  /** Births of single messages from before the copy. From then on the page also gets their changes. */
  births: field(3, list(u64)),
})
export type Wanted = Value<typeof Wanted>

/** Makes the node answer the open question immediately, with what is wanted. */
export const flush = nodeOperation(1005, 'flush', { wanted: field(1, list(Wanted)) }, NewsNumber)

/**
 * Has the node run an operation of a feature, and returns its result as `reply`. A change is made only once, however often it
 * is sent with the same id.
 */
export const passOn = nodeOperation(
  1006,
  'passOn',
  { id: field(1, text), operation: field(2, u32), args: field(3, bytes) },
  growing({ reply: field(1, bytes), answer: field(2, NewsNumber) }),
)

/** A new key for the devices that may read a channel, sealed to each and signed by its maker. */
const NewKey = growing({
  id: field(1, text),
  /** A digest that names the set of these devices. */
  readers: field(2, text),
  /** The former key, if this one's maker can't open it; empty if there was none. */
  replaces: field(3, text),
  signature: field(4, Signature),
  /** The public half of the key pair with which the maker sealed the boxes. */
  sealedWith: field(5, PublicKey),
  boxes: field(6, list(KeyBox)),
  /** The public half, if it is a group's key. */
  publicKey: field(7, PublicKey),
})
export type NewKey = Value<typeof NewKey>

/**
 * Stores what a person writes in a channel. The page chooses the id, so that a message that is sent again isn't stored twice.
 * `taken` is false if it wasn't sealed for exactly those who may read the channel now: the page then updates its copy and seals
 * it again.
 */
export const write = nodeOperation(
  1007,
  'write',
  {
    communityId: field(1, text),
    channelId: field(2, text),
    /** The number of the kind of row. */
    kind: field(3, u8),
    id: field(4, text),
    /** Changes a message that exists already. */
    edits: field(5, bool),
    /** The thread of a reply, the message of a reaction. */
    belongsTo: field(6, text),
    /** The ids of the keys with which `box` is sealed. */
    keys: field(7, list(text)),
    box: field(8, bytes),
    signature: field(9, Signature),
    newKey: field(10, optional(NewKey)),
    /** The ids of the files that were stored for a new message. */
    files: field(11, list(text)),
    /** Of two versions of a row the one with the higher edition counts. */
    edition: field(12, u32),
  },
  growing({ taken: field(1, bool), answer: field(2, NewsNumber) }),
)
export type Writing = Value<typeof write.args>

/** Removes the account's own reactions. */
export const takeBack = nodeOperation(
  1008,
  'takeBack',
  { communityId: field(1, text), channelId: field(2, text), ids: field(3, list(text)) },
  nothing,
)

/** Stores a new key for the present readers of a channel, or for one group of them, unless they have one already. */
export const offerKey = nodeOperation(
  1011,
  'offerKey',
  // pages always send a key, although it is optional
  { communityId: field(1, text), channelId: field(2, text), key: field(3, optional(NewKey)) },
  nothing,
)

/** The keys that the present readers of a large channel have: the channel's own, and that of each group. */
export const findKeys = nodeOperation(
  1012,
  'findKeys',
  { communityId: field(1, text), channelId: field(2, text) },
  growing({
    channel: field(1, optional(NamedKey)),
    groups: field(2, list(NamedKey)),
  }),
)

/** Gives another of the account's devices the keys that this one can open. */
export const passKeysOn = nodeOperation(
  1013,
  'passKeysOn',
  {
    deviceId: field(1, text),
    sealedWith: field(2, PublicKey),
    keys: field(3, list(growing({ id: field(1, text), communityId: field(2, text), box: field(3, SealedSecret) }))),
  },
  nothing,
)

/** A row that the account's devices decide, such as whom it has blocked. Without a value the row is deleted. */
export const Decision = growing({
  kind: field(1, u8),
  id: field(2, text),
  value: field(3, optional(bytes)),
  /** When the device decided it, by the node's clock. Earlier versions don't tell. */
  at: field(4, optional(u64)),
})
export type Decision = Value<typeof Decision>

/**
 * Stores decisions for all of the account's devices. Returns the ones that the node refused, with the values that it has
 * instead.
 */
export const keepDecisions = nodeOperation(
  1014,
  'keepDecisions',
  { decisions: field(1, list(Decision)) },
  list(Decision),
)

/** The birth of the newest message before another one, whether or not this device can read it; 0 if there is none. */
export const newestBefore = nodeOperation(
  1096,
  'newestBefore',
  { communityId: field(1, text), channelId: field(2, text), before: field(3, u64) },
  u64,
)

/** Joins a community by the code of an invite link; the answer is its id. */
export const joinByCode = nodeOperation(1020, 'joinByCode', { code: field(1, text) }, text)

export const invite = nodeOperation(
  1021,
  'invite',
  { communityId: field(1, text), person: field(2, SignedProfile) },
  nothing,
)

export const joinInvited = nodeOperation(1022, 'joinInvited', { communityId: field(1, text) }, nothing)

/**
 * Opens the one conversation of two people, whichever of them starts it. `waits` is true if the other person hasn't joined yet.
 */
export const startDirect = nodeOperation(
  1023,
  'startDirect',
  { person: field(1, SignedProfile) },
  growing({ conversationId: field(1, text), waits: field(2, bool) }),
)

/** Creates a group. If it is asked again with the same `attempt`, it returns the same group. */
export const startGroup = nodeOperation(
  1024,
  'startGroup',
  { attempt: field(1, text), people: field(3, list(SignedProfile)) },
  text,
)

/** Leaves an invitation for a person whose home is this node. */
export const leaveInvitation = nodeOperation(
  1025,
  'leaveInvitation',
  {
    accountId: field(1, text),
    communityId: field(2, text),
    kind: field(3, CommunityKind),
    /** The address of the node that keeps the community. */
    node: field(4, text),
    /** Names of some of its members. */
    present: field(5, text),
    /** A bot on the server can read there. */
    serverReads: field(6, bool),
    /** Of a conversation of two: something was written there. */
    isWritten: field(7, optional(bool)),
  },
  nothing,
)

export const dropInvitation = nodeOperation(1026, 'dropInvitation', { communityId: field(1, text) }, nothing)

/**
 * Stores the secret with which a device seals the recovery words. It is at the account's home node, and only this device gets
 * it.
 */
export const keepWordsSecret = nodeOperation(1300, 'keepWordsSecret', { secret: field(1, bytes) }, nothing)
export const findWordsSecret = nodeOperation(1301, 'findWordsSecret', {}, bytes)
/** The refusal of a node that has no such secret for the device. */
export const wordsLost = 'this account has no recovery secret to share'
