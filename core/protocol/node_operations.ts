/** What the pages and a home node say to each other beyond the core's own operations. */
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
 * Grows when what one side means is no longer what the other understands, as new fields and operations alone never are.
 * Pages and nodes that are both at least this old deal with each other.
 */
export const protocolVersion = 1

/** What a node says that had no room for a change. */
export const nodeDiskFull = "This node's disk is full. Whoever runs it has to make some room."

/**
 * First thing on every connection: the node's challenge, which the device then signs together with the node's address. Every
 * version says it, so it never changes but by fields that others may ignore.
 */
export const hello = nodeOperation(
  1001,
  'hello',
  { version: field(1, u32) },
  growing({ challenge: field(1, bytes), version: field(2, u32) }),
)

export const signInPurpose = (address: string) => `velwyn sign-in ${address}`

/**
 * Signs a device in and leaves its account's newest profile; an account that the node has never seen is taken in. The
 * answer is the node's profile of the account where that is newer.
 */
export const signIn = nodeOperation(
  1002,
  'signIn',
  { profile: field(1, SignedProfile), deviceId: field(2, text), signature: field(3, bytes) },
  optional(SignedProfile),
)

/** How a device learns that its account removed it. */
export const deviceRemoved = 'DEVICE_REMOVED: this device was removed from the account'

/** The profile of an account at home here, for restoring it from its words. */
export const findProfile = nodeOperation(1003, 'findProfile', { accountId: field(1, text) }, optional(SignedProfile))

/** Brings the newest profile of somebody else to a node that may have an earlier one. */
export const bringProfile = nodeOperation(1030, 'bringProfile', { person: field(1, SignedProfile) }, nothing)

/** A page's copy of a scope: it holds history from a birth on, and everything else. */
const CopyStart = settled({ scope: text, from: u64 })

export const NewRow = settled({ kind: u8, id: text, value: optional(bytes), born: u64, changed: u64 })
export type NewRow = Value<typeof NewRow>
const NewRows = list(NewRow)

const written = new WeakMap<readonly NewRow[], Uint8Array>()

/** Rows that one page after the other is told are written once, and go out as the same bytes each time. */
export const toldOften = (rows: readonly NewRow[]) => {
  written.set(rows, encode(NewRows, rows))
  return rows
}

const ToldRows: typeof NewRows = {
  ...NewRows,
  write(out, rows) {
    const known = written.get(rows)
    if (known) out.raw(known)
    else NewRows.write(out, rows)
  },
}

const ScopeNews = growing({
  scope: field(1, text),
  /** The copy begins here, whatever the page had before. */
  isFull: field(2, bool),
  from: field(3, u64),
  rows: field(4, ToldRows),
  /** How many members the community has while most of them are still to come, behind everything else; 0 once all were told. */
  members: field(5, u32),
})
export type ScopeNews = Value<typeof ScopeNews>

/** Something that is passed on and never kept: who types, who calls. */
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
 * Passes signals on to those who have the scope open, or to one account or device among them. The answer counts for each how
 * many pages it went to.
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

/** Empty for somebody who isn't there. */
const ShownStatus = oneOf('', 'online', 'idle', 'dnd', 'invisible')
export type ShownStatus = Value<typeof ShownStatus>

const NamedKey = growing({ id: field(1, text), key: field(2, SealedKey) })

const News = growing({
  /** The node's clock. */
  now: field(1, u64),
  /** The number of the node's latest change. */
  latest: field(2, u64),
  /** The page now has all there was up to that change. */
  complete: field(3, bool),
  closed: field(4, list(text)),
  /** Accounts, then communities, then channels: what a scope needs comes before it. */
  scopes: field(5, list(ScopeNews)),
  signals: field(6, list(Signal)),
  /** Who came, went or changed their status; without one they aren't there. */
  statuses: field(7, list(growing({ userId: field(1, text), status: field(2, ShownStatus) }))),
  /** Keys of large channels that rows in this answer were written under, with the boxes that the device can open. */
  keys: field(8, list(NamedKey)),
  /** The first answer on a connection names the node's latest starts. */
  starts: field(9, Starts),
  /** The copy is of another past since this number: the page has to begin it anew, and is told nothing else. */
  divergedAt: field(10, optional(u64)),
})
export type News = Value<typeof News>
export const noNews = emptyOf(News)

/** What a page has of a node. */
const Copied = growing({
  /** Everything up to this change. */
  after: field(1, u64),
  copies: field(2, list(CopyStart)),
  past: field(3, optional(Past)),
  /** Everything is to be told as to a page that has nothing. */
  needsAll: field(4, bool),
  /** Scopes of which the page didn't take everything that it was told: they begin anew. */
  skipped: field(5, list(text)),
  /** The members of large communities may come later than everything else. */
  membersLater: field(6, optional(bool)),
})
export type Copied = Value<typeof Copied>

/**
 * What changed since the last answer. The question stays open until there is something. The first one on a connection
 * tells what the page has.
 */
export const news = nodeOperation(1004, 'news', { start: field(1, optional(Copied)) }, News)

/**
 * The number of the answer to `news` on this connection that has everything up to now. Pages wait for it after a change of
 * their own, to find it in their copy.
 */
const answer = u32

/** What a page wants to have of a channel beyond its copy. */
const Wanted = growing({
  scope: field(1, text),
  /** So many older messages, with which the copy then begins. */
  older: field(2, u32),
  /** Single messages from before, by their births: from then on their changes are told too. */
  births: field(3, list(u64)),
})
export type Wanted = Value<typeof Wanted>

/** Has the open question answered at once, with what is wanted. */
export const flush = nodeOperation(1005, 'flush', { wanted: field(1, list(Wanted)) }, answer)

/**
 * One of the core's own operations, passed on as it came. One that changes something is done once however often it is sent
 * with the same id.
 */
export const passOn = nodeOperation(
  1006,
  'passOn',
  { id: field(1, text), operation: field(2, u32), args: field(3, bytes) },
  growing({ reply: field(1, bytes), answer: field(2, answer) }),
)

/** A new key for the devices that may read a channel, sealed to each and signed by its maker. */
const NewKey = growing({
  id: field(1, text),
  readers: field(2, text),
  /** The key that its maker can't open; empty when there was none. */
  replaces: field(3, text),
  signature: field(4, Signature),
  sealedWith: field(5, PublicKey),
  boxes: field(6, list(KeyBox)),
  /** That of a group's key. */
  publicKey: field(7, PublicKey),
})
export type NewKey = Value<typeof NewKey>

/**
 * Something that a person writes into a channel, under an id that its page chose: sent again, it is there once. Written
 * for others than those who may read the channel now, it isn't taken: the page learns who they are and seals it again.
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
    /** Changes the content of a message that is there. */
    edits: field(5, bool),
    /** The thread of a reply, the message of a reaction. */
    belongsTo: field(6, text),
    keys: field(7, list(text)),
    box: field(8, bytes),
    signature: field(9, Signature),
    newKey: field(10, optional(NewKey)),
    /** What was stored to go with a new message. */
    files: field(11, list(text)),
    edition: field(12, u32),
  },
  growing({ taken: field(1, bool), answer: field(2, answer) }),
)
export type Writing = Value<typeof write.args>

/** Takes back reactions of one's own. */
export const takeBack = nodeOperation(
  1008,
  'takeBack',
  { communityId: field(1, text), channelId: field(2, text), ids: field(3, list(text)) },
  nothing,
)

/** Has a new key kept, for the present readers of a channel or one group of them, unless they have one. */
export const offerKey = nodeOperation(
  1011,
  'offerKey',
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

/** Gives keys that one of the account's devices can open to another one. */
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

/** A row that the account's devices decide, such as whom it blocked; without a value there is none any more. */
export const Decision = growing({ kind: field(1, u8), id: field(2, text), value: field(3, optional(bytes)) })
export type Decision = Value<typeof Decision>

/** Has decisions kept for all of the account's devices. The answer is how those stand that the node refused. */
export const keepDecisions = nodeOperation(
  1014,
  'keepDecisions',
  { decisions: field(1, list(Decision)) },
  list(Decision),
)

/** The birth of the newest message before another one, whoever can read it; 0 where there is none. */
export const newestBefore = nodeOperation(
  1096,
  'newestBefore',
  { communityId: field(1, text), channelId: field(2, text), before: field(3, u64) },
  u64,
)

/** Joins a community by the code of an invite link; the answer is its id. */
export const joinByCode = nodeOperation(1020, 'joinByCode', { code: field(1, text) }, text)

/** Asks somebody into a community or group. */
export const invite = nodeOperation(
  1021,
  'invite',
  { communityId: field(1, text), person: field(2, SignedProfile) },
  nothing,
)

export const joinInvited = nodeOperation(1022, 'joinInvited', { communityId: field(1, text) }, nothing)

/** Opens the one conversation of two people, whichever of them is first; says whether the other has still to come. */
export const startDirect = nodeOperation(
  1023,
  'startDirect',
  { person: field(1, SignedProfile) },
  growing({ conversationId: field(1, text), waits: field(2, bool) }),
)

/** Opens a group; asked again with the same id of the attempt, it is the same group. */
export const startGroup = nodeOperation(
  1024,
  'startGroup',
  { attempt: field(1, text), people: field(3, list(SignedProfile)) },
  text,
)

/** Tells somebody at home here that they are invited. */
export const leaveInvitation = nodeOperation(
  1025,
  'leaveInvitation',
  {
    accountId: field(1, text),
    communityId: field(2, text),
    kind: field(3, CommunityKind),
    node: field(4, text),
    /** Names of some who are there already. */
    present: field(5, text),
    serverReads: field(6, bool),
  },
  nothing,
)

export const dropInvitation = nodeOperation(1026, 'dropInvitation', { communityId: field(1, text) }, nothing)

/** Keeps the secret with which a device seals its account's recovery words, at the account's home node, for it alone. */
export const keepWordsSecret = nodeOperation(1300, 'keepWordsSecret', { secret: field(1, bytes) }, nothing)
export const findWordsSecret = nodeOperation(1301, 'findWordsSecret', {}, bytes)
/** What a node says that has none for the device. */
export const wordsLost = 'this account has no recovery secret to share'
