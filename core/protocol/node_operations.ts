/** What the pages and a home node say to each other beyond the core's own operations. */
import { remoteOperation } from '../../src/core_bridge/link'
import {
  bool,
  bytes,
  fields,
  list,
  nothing,
  optional,
  text,
  u8,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { SignedProfile } from '../model/profile'
import { KeyBox } from '../model/rows'

/** First thing on every connection: the node's challenge, which the device then signs together with the node's address. */
export const hello = remoteOperation(1001, 'hello', {}, bytes)

export const signInPurpose = (address: string) => `velwyn sign-in ${address}`

/**
 * Signs a device in and leaves its account's newest profile; an account that the node has never seen is taken in. The
 * answer is the node's profile of the account where that is newer.
 */
export const signIn = remoteOperation(
  1002,
  'signIn',
  { profile: SignedProfile, deviceId: text, signature: bytes },
  optional(SignedProfile),
)

/** The profile of an account at home here, for restoring it from its words. */
export const findProfile = remoteOperation(1003, 'findProfile', { accountId: text }, optional(SignedProfile))

/** A page's copy of a scope: it holds history from a birth on, and everything else. */
const CopyStart = fields({ scope: text, from: u64 })
export type CopyStart = Value<typeof CopyStart>

const NewRow = fields({ kind: u8, id: text, value: optional(bytes), born: u64, changed: u64 })
export type NewRow = Value<typeof NewRow>

const ScopeNews = fields({
  scope: text,
  /** The copy begins here, whatever the page had before. */
  anew: bool,
  from: u64,
  rows: list(NewRow),
})
export type ScopeNews = Value<typeof ScopeNews>

/** Something that is passed on and never kept: who types, who calls. */
const Signal = fields({ kind: text, scope: text, from: text, content: bytes })
export type Signal = Value<typeof Signal>

const News = fields({
  /** The node's clock. */
  now: u64,
  /** The number of the node's latest change. */
  latest: u64,
  /** The page now has all there was up to that change. */
  complete: bool,
  closed: list(text),
  /** Accounts, then communities, then channels: what a scope needs comes before it. */
  scopes: list(ScopeNews),
  signals: list(Signal),
  /** Who came, went or changed their status; without one they aren't there. */
  statuses: list(fields({ userId: text, status: text })),
})
export type News = Value<typeof News>

/**
 * What changed since the last answer. The question stays open until there is something. The first one on a connection
 * tells what the page has.
 */
export const news = remoteOperation(
  1004,
  'news',
  { start: optional(fields({ after: u64, copies: list(CopyStart) })) },
  News,
)

/**
 * The number of the answer to `news` on this connection that has everything up to now. Pages wait for it after a change of
 * their own, to find it in their copy.
 */
const answer = u32

/** What a page wants to have of a channel beyond its copy. */
const Wanted = fields({
  scope: text,
  /** So many older messages, with which the copy then begins. */
  older: u32,
  /** Single messages from before, by their births: from then on their changes are told too. */
  births: list(u64),
})
export type Wanted = Value<typeof Wanted>

/** Has the open question answered at once, with what is wanted. */
export const hurry = remoteOperation(1005, 'hurry', { wanted: list(Wanted) }, answer)

/**
 * One of the core's own operations, passed on as it came. One that changes something is done once however often it is sent
 * with the same id.
 */
export const passOn = remoteOperation(
  1006,
  'passOn',
  { id: text, operation: u32, args: bytes },
  fields({ reply: bytes, answer }),
)

/** A new key for the devices that may read a channel, sealed to each and signed by its maker. */
const NewKey = fields({
  id: text,
  readers: text,
  /** The key that its maker can't open; empty when there was none. */
  replaces: text,
  signature: bytes,
  sealedWith: bytes,
  boxes: list(KeyBox),
})
export type NewKey = Value<typeof NewKey>

/**
 * Something that a person writes into a channel, under an id that its page chose: sent again, it is there once. Written
 * for others than those who may read the channel now, it isn't taken: the page learns who they are and seals it again.
 */
export const write = remoteOperation(
  1007,
  'write',
  {
    communityId: text,
    channelId: text,
    /** The number of the kind of row. */
    kind: u8,
    id: text,
    /** Changes the content of a message that is there. */
    edits: bool,
    /** The thread of a reply, the message of a reaction. */
    belongsTo: text,
    keys: list(text),
    box: bytes,
    signature: bytes,
    newKey: optional(NewKey),
    /** What was stored to go with a new message. */
    files: optional(list(text)),
  },
  fields({ taken: bool, answer }),
)
export type Writing = Parameters<typeof write.args.write>[1]

/** Takes back reactions of one's own. */
export const takeBack = remoteOperation(
  1008,
  'takeBack',
  { communityId: text, channelId: text, ids: list(text) },
  answer,
)

/** Remembers how far the account has read a channel. */
export const keepReadMark = remoteOperation(1009, 'keepReadMark', { scope: text, upTo: u64 }, nothing)

/** Joins a community by the code of an invite link; the answer is its id. */
export const joinByCode = remoteOperation(1020, 'joinByCode', { code: text }, text)

/** Asks somebody into a community or group. */
export const invite = remoteOperation(1021, 'invite', { communityId: text, person: SignedProfile }, nothing)

export const joinInvited = remoteOperation(1022, 'joinInvited', { communityId: text }, nothing)

/** Opens the one conversation of two people, whichever of them is first; says whether the other has still to come. */
export const startDirect = remoteOperation(
  1023,
  'startDirect',
  { person: SignedProfile },
  fields({ conversationId: text, waits: bool }),
)

/** Opens a group; asked again with the same id of the attempt, it is the same group. */
export const startGroup = remoteOperation(
  1024,
  'startGroup',
  { attempt: text, name: text, people: list(SignedProfile) },
  text,
)

/** Tells somebody at home here that they are invited. */
export const leaveInvitation = remoteOperation(
  1025,
  'leaveInvitation',
  { accountId: text, communityId: text, kind: text, node: text },
  nothing,
)

export const dropInvitation = remoteOperation(1026, 'dropInvitation', { communityId: text }, nothing)

/** Remembers that the account deals with another node. */
export const dealWith = remoteOperation(1027, 'dealWith', { address: text }, nothing)
