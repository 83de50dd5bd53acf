/** The kinds of rows that `page/` and `node/` themselves read. All others are declared in the `model.ts` of their feature. */
import { ChannelKind, CommunityKind, LoggedAction, MemberKind, OverwriteKind, Status } from '../../src/core_bridge/core'
import {
  bool,
  bytes,
  emptyOf,
  f64,
  list,
  optional,
  settled,
  text,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { attached } from './attached'
import { field, growing, listUpTo, SealedSecret, textUpTo } from './growing'
import { idFromBytes, isOpenId } from './ids'
import { digest } from './keys'
import { type Kind, kind, parseScope } from './kind'
import { KnownProfile, maySucceed, openProfile } from './profile'

// Rows of an account, read by its devices.

/** A community or conversation that the account is in, by its id. */
export const membership = kind(
  1,
  'account',
  growing({
    /**
     * The code of the invite link by which the person has joined; empty if there was none, or if they followed the community
     * from another node.
     */
    code: field(1, text),
  }),
  { concernsAll: true },
)

/** Another node that the account uses, by its address. */
export const otherNode = kind(
  2,
  'account',
  growing({
    /** It was the account's home node. People who don't know the new one leave invitations and friend requests there. */
    wasHome: field(1, bool),
  }),
  { isDecided: true },
)

/** An invitation to a community or conversation. The row has its id. */
export const Invitation = growing({
  kind: field(1, CommunityKind),
  node: field(2, text),
  inviterId: field(3, text),
  inviterName: field(4, text),
  /** Names of some of its members. */
  present: field(5, text),
  until: field(6, u64),
  /** A bot on the server can read there. */
  serverReads: field(7, bool),
  /** Of a conversation of two: something was written there. */
  isWritten: field(8, optional(bool)),
})
export type Invitation = Value<typeof Invitation>
export const invitation = kind(3, 'account', Invitation, { concernsAll: true })

const ReadUpTo = growing({ upTo: field(1, u64) })
const readMarkRules = {
  concernsAll: true,
  isDecided: true,
  sharedPart: ({ upTo }: Value<typeof ReadUpTo>, sharedUpTo: number) => ({ upTo: Math.min(upTo, sharedUpTo) }),
  communityOf: (scope: string) => parseScope(scope).communityId,
}

/** How far a channel was read, by the birth of the last row that was seen. The row's id is the channel's scope. */
export const readMark = kind(4, 'account', ReadUpTo, readMarkRules)

/**
 * How far a thread with unread replies was read, although the channel's own mark is further. The row's id is the channel's
 * scope, "/" and the id of the thread's first message.
 */
export const threadMark = kind(12, 'account', ReadUpTo, readMarkRules)

/** A person whose messages the account doesn't want to see, by their id. */
export const blocked = kind(5, 'account', growing({}), { concernsAll: true, isDecided: true })

/** The status that the person has chosen. */
export const chosenStatus = kind(6, 'account', growing({ status: field(1, Status) }), { isDecided: true })

export const mostFormerKeepers = 10
/**
 * The keeper of a community or conversation, by its id. Pages accept news of it from this node only, because another node may
 * claim to have one with the same id.
 */
export const communityKeeper = kind(
  8,
  'account',
  growing({
    /** Empty if the person has left, but the keeper was offline and still has to be told: it is the first of `former`. */
    node: field(1, text),
    /** The nodes that kept it before, the latest first. */
    former: field(2, listUpTo(mostFormerKeepers, text)),
    /** The device that has written and signed this. Versions before signed nothing. */
    device: field(3, optional(text)),
    signature: field(4, optional(bytes)),
    /** `About.stay` at each of the former keepers when the community left them. */
    stays: field(5, optional(listUpTo(mostFormerKeepers, text))),
    /** When the device wrote this, by the home node's clock. */
    at: field(6, optional(u64)),
  }),
  { concernsAll: true, isDecided: true, decidedAt: ({ at = 0 }) => at },
)

/** What kind of bot an account is: one row, with an empty id. People have none. */
export const botAccount = kind(9, 'account', growing({ kind: field(1, MemberKind), isRevoked: field(2, bool) }))

/** A key, sealed to one holder: a device, or the group of devices whose key has this id. */
export const KeyBox = settled({ holder: text, box: SealedSecret })
export type KeyBox = Value<typeof KeyBox>

const key = {
  communityId: field(1, text),
  /** The name of the set of devices for which the key was made. */
  readers: field(2, text),
  makerId: field(3, text),
  makerDevice: field(4, text),
  signature: field(5, bytes),
  /** The public half of the key pair that every box was sealed with. */
  sealedWith: field(6, bytes),
  boxes: field(7, list(KeyBox)),
  /** Of several keys for the same devices the one with the highest number is used. */
  number: field(8, u64),
}

/**
 * A key with which members of a community seal what they write, or the key of a group of devices. It is sealed to the account's
 * devices. `rowOfKey` tells the row's id.
 */
export const SealedKey = growing({
  ...key,
  /** A group's key has a public half, to which the keys of channels are sealed. */
  publicKey: field(9, bytes),
  /** The same key, sealed by one of the account's devices to others that were added later. */
  passedOn: field(10, list(growing({ holder: field(1, text), sealedWith: field(2, bytes), box: field(3, bytes) }))),
})
export type SealedKey = Value<typeof SealedKey>
export const sealedKey = kind(7, 'account', SealedKey)

/**
 * The id of the row in which an account has a key, or gets it: that of the key. The community's id is added if an altered page
 * has already given the account a key of another community with the same id.
 */
export const rowOfKey = (keyId: string, communityId: string, find: (rowId: string) => SealedKey | undefined) => {
  const stored = find(keyId)
  if (stored?.communityId === communityId) return keyId
  const longId = `${keyId} ${communityId}`
  // the other community's key may have been deleted since
  return stored || find(longId) ? longId : keyId
}

export const keyOfRow = (rowId: string) => rowId.split(' ', 1)[0] ?? ''

// Rows of a community or conversation, read by its members.

/** An owner has given the community to another person; signed by one of the owner's devices. */
export const Handover = growing({
  to: field(1, text),
  device: field(2, text),
  signature: field(3, bytes),
  /** When the keeper accepted it. */
  at: field(4, u64),
  /**
   * Shows a keeper that was restored from a backup that it had accepted this handover and all before it. Only the keeper can
   * make this mark, with its `handoverSecret`.
   */
  mark: field(5, bytes),
})
export type Handover = Value<typeof Handover>

export const handoverPurpose = 'velwyn handover'
/**
 * What the owner signs. `earlier` is the number of handovers before this one: the same two people may give a community to each
 * other several times.
 */
export const handoverText = (communityId: string, to: string, earlier: number) =>
  new TextEncoder().encode(`${communityId} ${to} ${earlier}`)

export const About = growing({
  kind: field(1, CommunityKind),
  name: field(2, text),
  ownerId: field(3, text),
  createdAt: field(4, u64),
  /** The id of a file at the node. */
  picture: field(5, text),
  /** The community's id is a digest of this and `kind`. */
  seed: field(6, text),
  /** The keeper, if it isn't this node: the community has moved there, or is being moved here from there. */
  keptBy: field(7, text),
  /** From the founder to the present owner, in this order. */
  handovers: field(8, list(Handover)),
  /** The community is being moved here, and opens when the other node has closed it. */
  isComing: field(9, bool),
  /**
   * When the community was last moved to this node, in milliseconds. It may come back to a former one: this tells whether that
   * has it since then, or from a backup.
   */
  stay: field(10, optional(text)),
  /** The node that had lost the community when it was opened here again, as it was before it had moved there. Else empty. */
  lostBy: field(11, text),
})
export type About = Value<typeof About>
export const noAbout = emptyOf(About)

/** The text whose digest is a community's id. So nobody can create a second community with the same id and another founder. */
export const idSource = ({ kind, seed }: Pick<About, 'kind' | 'seed'>) => `velwyn ${kind} ${seed}`

/** The person who created a community: its seed begins with their id. */
export const founderOf = ({ seed }: Pick<About, 'seed'>) => seed.split(' ')[0] ?? ''

/** Everybody to whom a community has belonged, the present owner included. */
export const ownersOf = (known: Pick<About, 'seed' | 'handovers'>): ReadonlySet<string> =>
  new Set([founderOf(known), ...known.handovers.map(({ to }) => to)])

/** The seed of a conversation between two people. It is the same whichever of them starts it. */
export const directSeed = (...people: readonly [string, string]) => [...people].sort().join(' ')

export const communityIdOf = async (known: Pick<About, 'kind' | 'seed'>) =>
  idFromBytes(await digest(new TextEncoder().encode(idSource(known))))

/** What the community is. The row has the community's id. */
export const about = kind(20, 'community', About, {
  decidesWhoReads: (former, present) => former?.ownerId !== present?.ownerId,
  isGenuine: async (id, known) => !known || id === (await communityIdOf(known)),
})

const Category = growing({ name: field(1, text), position: field(2, f64) })
export const category = kind(21, 'community', Category)

export const Role = growing({
  name: field(1, text),
  /** Roles with a higher rank stand above those with a lower one. The role of everyone has 0. */
  rank: field(2, u32),
  permissions: field(3, u32),
  color: field(4, optional(u32)),
})
export type Role = Value<typeof Role>
export const role = kind(22, 'community', Role)

export const Member = growing({
  /** The node's latest change when the person joined: what has a lower birth was written before. */
  since: field(1, u64),
  joinedAt: field(2, u64),
  roleIds: field(3, list(u32)),
  nickname: field(4, text),
  timeoutUntil: field(5, u64),
  timeoutReason: field(6, text),
  botKind: field(7, MemberKind),
  /** A bot made of blocks that is switched off or paused. */
  isAsleep: field(8, bool),
})
export type Member = Value<typeof Member>
export const member = kind(23, 'community', Member)

/** The profile of a member. It stays when they leave, because their messages are still shown and checked with it. */
export const profile: Kind<KnownProfile> = kind(24, 'community', KnownProfile, {
  isGenuine: async (id, known, community) => {
    const opened = known && (await openProfile(known).catch(() => undefined))
    const before = community?.get(profile, id)?.profile
    if (opened?.id !== id) return false
    return !before || (opened.profile.number >= before.number && maySucceed(before, opened.profile))
  },
})

/** The voice channel to which idle people are moved, and after how many minutes. A community has one such row. */
export const awayChannel = kind(37, 'community', growing({ channelId: field(1, text), minutes: field(2, u32) }))

/** A person who was invited and hasn't answered yet. */
export const invited = kind(25, 'community', growing({ by: field(1, text), at: field(2, u64) }))

// Rows of a channel, read by those who see it.

const Overwrite = growing({
  kind: field(1, OverwriteKind),
  targetId: field(2, text),
  allow: field(3, u32),
  deny: field(4, u32),
})
export type Overwrite = Value<typeof Overwrite>

export const Channel = growing({
  name: field(1, text),
  topic: field(2, text),
  kind: field(3, ChannelKind),
  isVoice: field(4, bool),
  encrypted: field(5, bool),
  categoryId: field(6, optional(u32)),
  /** Sorts the channels of a category. May be a fraction, so that a channel fits between two others. */
  position: field(7, f64),
  slowModeSeconds: field(8, u32),
  overwrites: field(9, list(Overwrite)),
  /** Bots on the server that may read the channel although it is encrypted. */
  serverReaders: field(10, list(text)),
})
export type Channel = Value<typeof Channel>
/** The defaults of a new channel. */
export const newChannel: Channel = { ...emptyOf(Channel), encrypted: true }
/** `ChannelRight.view`, whose file imports this one. */
const view = 1
/** The fields that decide who may read a channel, as a text to compare. */
const whoReads = (row: Channel | undefined) => {
  if (!row) return ''
  const { encrypted, overwrites, serverReaders } = row
  const seeing = overwrites.map(({ kind, targetId, allow, deny }) => [kind, targetId, allow & view, deny & view])
  return JSON.stringify([encrypted, serverReaders, seeing])
}

/** Pages refuse an open channel if its id says that it is encrypted, and any open channel in a conversation. */
export const channel = kind(40, 'channel', Channel, {
  decidesWhoReads: (former, present) => whoReads(former) !== whoReads(present),
  isGenuine: (id, known, community) =>
    !known || (known.encrypted !== isOpenId(id) && (known.encrypted || community?.about?.kind === 'community')),
})

/** The fields that messages, reactions and votes have in common; their own ones begin with 6. */
const written = {
  authorId: field(1, text),
  device: field(2, text),
  /**
   * `box` is sealed with these keys, in this order: with that of the older message to which this belongs, if there is one, and
   * always with the present one. Empty in open channels.
   */
  keys: field(3, list(text)),
  box: field(4, bytes),
  signature: field(5, bytes),
  /** Signed with the rest. Of two versions of a row the one with the higher edition counts. */
  edition: field(20, u32),
}

/**
 * The origin of an announcement that was copied into this channel, and the signature of the member who made this channel follow
 * the other. Pages check both, so that a node can't put anything else into a channel.
 */
export const Origin = growing({
  communityId: field(1, text),
  channelId: field(2, text),
  messageId: field(3, text),
  followedBy: field(4, text),
  device: field(5, text),
  signature: field(6, bytes),
})
export type Origin = Value<typeof Origin>

export const followPurpose = 'velwyn follow'
export const followText = (from: string, into: string) => new TextEncoder().encode(`${from} ${into}`)

/** What the author was when they wrote. Filters and limits treat the message by this, whatever the author is later. */
export const Author = growing({
  botKind: field(1, MemberKind),
  /** Filters and limits don't apply to the author. */
  isFree: field(2, bool),
  mayCallEverybody: field(3, bool),
  joinedAt: field(4, u64),
})
export type Author = Value<typeof Author>

export const Message = growing({
  ...written,
  sentAt: field(6, u64),
  editedAt: field(7, u64),
  withdrawn: field(8, bool),
  /** The message whose thread it was written into; empty in the main list. */
  threadId: field(9, text),
  /** Set if an announcement was copied from another community. Its text isn't sealed, as it isn't there. */
  origin: field(10, optional(Origin)),
  /** Set by the node with the message, and again with each edit. */
  author: field(11, optional(Author)),
})
export type Message = Value<typeof Message>
/** A message of the main list; `reply` is one in a thread. Only the former count when a page asks for a number of messages. */
export const message = kind(60, 'history', Message)
export const reply = kind(61, 'history', Message)

/** One person's reaction with one emoji. It has the birth of its message, so that pages copy both together. */
export const Reaction = growing({ ...written, messageId: field(6, text), sentAt: field(7, u64) })
export type Reaction = Value<typeof Reaction>
export const reaction = kind(62, 'history', Reaction)

/** One person's vote in the poll of a message. A new vote replaces the former one. */
export const vote = kind(63, 'history', Reaction)
export const voteId = (messageId: string, userId: string) => `${messageId}.${userId}`

/** In characters. */
export const longestText = 4000

/** A message names no more people than this in `newcomers`: thousands may have joined before it was sent. */
export const mostNewcomers = 50

/** For a forum, and for each of its posts. */
export const mostTags = 20

export const mostButtons = 5
export const longestButton = 40

/** The content of a message, which `box` holds. */
export const Content = growing({
  text: field(1, text),
  /** The message to which this one replies: its id, birth and author. */
  replyTo: field(2, text),
  replyBorn: field(3, u64),
  replyAuthorId: field(4, text),
  missedCall: field(5, bool),
  ...attached,
  /** The labels of the buttons below a bot's message. */
  buttons: field(20, listUpTo(mostButtons, textUpTo(longestButton))),
  /** People who can read the message because they joined between writing and sending. */
  newcomers: field(13, listUpTo(mostNewcomers, text)),
  /** The tags of a forum's post. The first line of its text is its title. */
  tags: field(21, listUpTo(mostTags, u32)),
  /** The author has edited the message. An altered node could leave out `editedAt`. */
  isEdited: field(22, bool),
})
export type Content = Value<typeof Content>

export const noContent = emptyOf(Content)

export const textContent = (text: string): Content => ({ ...noContent, text })

// Rows that a node keeps for itself.

/** The secret with which a device seals the recovery words. The row has the device's id. */
export const wordsSecret = kind(120, 'office', growing({ secret: field(1, bytes) }))

/**
 * When the node first saw an account, whose own `createdAt` may be false. One row with an empty id, in the account's office.
 */
export const firstSeen = kind(121, 'office', growing({ at: field(1, u64) }))

/** A start of the node. The row's birth is the number from which that start counts. */
export const nodeStart = kind(
  122,
  'node',
  growing({
    at: field(1, u64),
    /** Identifies the database's file. If it doesn't fit the file that contains it, that file is a copy. */
    file: field(2, text),
  }),
)

/** The secret with which the node marks handovers. */
export const handoverSecret = kind(152, 'node', growing({ secret: field(1, bytes) }))

/**
 * The handovers of a community that isn't at this node any more. Its former owners could otherwise bring it back here as theirs.
 * The row has the community's id.
 */
export const formerHandovers = kind(153, 'node', growing({ handovers: field(1, list(Handover)) }))

/** The node to which a community has moved from here, by the community's id. The row stays when all members have left here. */
export const goneTo = kind(
  132,
  'node',
  growing({
    /** Empty if the community had moved here and was deleted. */
    address: field(1, text),
    at: field(2, u64),
  }),
)

/** A key of a large channel, sealed to the groups of its readers. The row has the key's id. */
export const groupedKey = kind(85, 'office', growing(key))

/** The key with which a set of devices writes now. The row's id is the name of the set. */
export const presentKey = kind(80, 'office', growing({ keyId: field(1, text) }))

const Ban = growing({ by: field(1, text), at: field(2, u64) })
export const ban = kind(81, 'office', Ban)

/** The timeout of a member who has left. It applies again if they come back. */
export const keptTimeout = kind(84, 'office', growing({ until: field(1, u64), reason: field(2, text) }))

export const LogEntry = growing({
  action: field(1, LoggedAction),
  actorId: field(2, text),
  memberId: field(3, text),
  channelId: field(4, text),
  role: field(5, text),
  number: field(6, u32),
  at: field(7, u64),
  reason: field(8, text),
})
export type LogEntry = Value<typeof LogEntry>
export const logEntry = kind(82, 'office', LogEntry)

export const InviteLink = growing({
  communityId: field(1, text),
  by: field(2, text),
  until: field(3, u64),
  /** The node to which its community has moved. */
  movedTo: field(4, text),
  /** The link is shown in the directory, and works only while its community is listed there. */
  isPublic: field(5, bool),
})
export type InviteLink = Value<typeof InviteLink>
export const inviteLink = kind(83, 'node', InviteLink)
