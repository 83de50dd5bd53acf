/** The kinds of rows that the engines themselves read. Every other feature declares its own in its model. */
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
import { goesOn, KnownProfile, openProfile } from './profile'

// Rows of an account, read by its devices.

/** A community or conversation that the account is in; its id is the row's. */
export const membership = kind(
  1,
  'account',
  growing({
    /** Of the invite link by which they came in; empty where they came by no link, or after the community from another node. */
    code: field(1, text),
  }),
  { concernsAll: true },
)

/** Another node that the account deals with; its address is the row's id. */
export const otherNode = kind(
  2,
  'account',
  growing({
    /** The account lived there: people who don't know better leave invitations and friend requests there. */
    wasHome: field(1, bool),
  }),
  { isDecided: true },
)

/** An invitation to the community or conversation that the row is named after. */
export const Invitation = growing({
  kind: field(1, CommunityKind),
  node: field(2, text),
  inviterId: field(3, text),
  inviterName: field(4, text),
  /** Names of some who are there already. */
  present: field(5, text),
  until: field(6, u64),
  /** A bot on the server is there. */
  serverReads: field(7, bool),
})
export type Invitation = Value<typeof Invitation>
export const invitation = kind(3, 'account', Invitation, { concernsAll: true })

const ReadUpTo = growing({ upTo: field(1, u64) })
const isMark = {
  concernsAll: true,
  isDecided: true,
  sharedPart: ({ upTo }: Value<typeof ReadUpTo>, sharedUpTo: number) => ({ upTo: Math.min(upTo, sharedUpTo) }),
  communityOf: (scope: string) => parseScope(scope).communityId,
}

/** How far a channel was read, by the birth of the last row seen. The row is named after the channel's scope. */
export const readMark = kind(4, 'account', ReadUpTo, isMark)

/**
 * How far a thread was seen in which something waits for the person, though they have read the channel. The row is named after
 * the channel's scope, "/" and the thread's first message.
 */
export const threadMark = kind(12, 'account', ReadUpTo, isMark)

/** Somebody whose messages the account doesn't want to see; their id is the row's. */
export const blocked = kind(5, 'account', growing({}), { concernsAll: true, isDecided: true })

/** What the person chose to be shown as. */
export const chosenStatus = kind(6, 'account', growing({ status: field(1, Status) }), { isDecided: true })

/**
 * The node at which the account entered a community or conversation; the row has its id. From there alone pages take what
 * happens in it: another node may claim to have one of the same id.
 */
export const enteredAt = kind(8, 'account', growing({ node: field(1, text) }), {
  concernsAll: true,
  isDecided: true,
})

/** What kind of bot an account is; it is said once, under an empty id. People have no such row. */
export const botAccount = kind(9, 'account', growing({ kind: field(1, MemberKind), isRevoked: field(2, bool) }))

/** For a device, or for the group of devices whose key has this id. */
export const KeyBox = settled({ holder: text, box: SealedSecret })
export type KeyBox = Value<typeof KeyBox>

const key = {
  communityId: field(1, text),
  /** The set of devices that the key was made for. */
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
 * A key under which a community's members write, or that of a group of them, sealed to the account's devices. The row is named
 * after the key.
 */
export const SealedKey = growing({
  ...key,
  /** A group's key has a public half, to which the keys of channels are sealed. */
  publicKey: field(9, bytes),
  /** What one of the account's devices gave to another that came later. */
  passedOn: field(10, list(growing({ holder: field(1, text), sealedWith: field(2, bytes), box: field(3, bytes) }))),
})
export type SealedKey = Value<typeof SealedKey>
export const sealedKey = kind(7, 'account', SealedKey)

/**
 * The row in which an account has a community's key. In another community somebody may have given theirs the same name first:
 * then the row names the community too.
 */
export const rowOfKey = (keyId: string, communityId: string, find: (rowId: string) => SealedKey | undefined) => {
  const first = find(keyId)
  if (first?.communityId === communityId) return keyId
  const named = `${keyId} ${communityId}`
  return first || find(named) ? named : keyId
}

export const keyOfRow = (rowId: string) => rowId.split(' ', 1)[0] ?? ''

// Rows of a community or conversation, read by its members.

/** That an owner gave the community to somebody else, signed by one of their devices. */
const Handover = growing({ to: field(1, text), device: field(2, text), signature: field(3, bytes) })

export const handoverPurpose = 'velwyn handover'
/** The same people may hand a community back and forth: each time is another one. */
export const handoverText = (communityId: string, to: string, earlier: number) =>
  new TextEncoder().encode(`${communityId} ${to} ${earlier}`)

export const About = growing({
  kind: field(1, CommunityKind),
  name: field(2, text),
  ownerId: field(3, text),
  createdAt: field(4, u64),
  /** A file of the node. */
  picture: field(5, text),
  /** What its id was made from. */
  seed: field(6, text),
  /** The node that keeps it when this one doesn't: it has gone there, or is being brought from there. */
  keptBy: field(7, text),
  /** From its founder to its present owner. */
  handovers: field(8, list(Handover)),
  /** It is being brought here, and opens once the other node has closed it. */
  isComing: field(9, bool),
})
export type About = Value<typeof About>
export const noAbout = emptyOf(About)

/** A community is named after the digest of this: nobody begins one under the id of something that isn't theirs. */
export const beginningOf = ({ kind, seed }: Pick<About, 'kind' | 'seed'>) => `velwyn ${kind} ${seed}`

/** Whose community it was first: everybody begins theirs with their own id. */
export const founderOf = ({ seed }: Pick<About, 'seed'>) => seed.split(' ')[0] ?? ''

/** What two people's conversation begins with, whichever of them is first. */
export const seedOfTwo = (...people: readonly [string, string]) => [...people].sort().join(' ')

export const communityIdOf = async (known: Pick<About, 'kind' | 'seed'>) =>
  idFromBytes(await digest(new TextEncoder().encode(beginningOf(known))))

/** What the community is; the row is named after it. */
export const about = kind(20, 'community', About, {
  decidesWhoReads: (former, present) => former?.ownerId !== present?.ownerId,
  isGenuine: async (id, known) => !known || id === (await communityIdOf(known)),
})

const Category = growing({ name: field(1, text), position: field(2, f64) })
export const category = kind(21, 'community', Category)

export const Role = growing({
  name: field(1, text),
  /** Higher ones stand above lower ones; that of everyone is 0. */
  rank: field(2, u32),
  permissions: field(3, u32),
  color: field(4, optional(u32)),
})
export type Role = Value<typeof Role>
export const role = kind(22, 'community', Role)

export const Member = growing({
  /** The node's number when they came: what was born before was said without them. */
  since: field(1, u64),
  joinedAt: field(2, u64),
  roleIds: field(3, list(u32)),
  nickname: field(4, text),
  timeoutUntil: field(5, u64),
  timeoutReason: field(6, text),
  botKind: field(7, MemberKind),
})
export type Member = Value<typeof Member>
export const member = kind(23, 'community', Member)

/** Who somebody is. It stays when they leave, for the messages they wrote. */
export const profile: Kind<KnownProfile> = kind(24, 'community', KnownProfile, {
  isGenuine: async (id, known, community) => {
    const opened = known && (await openProfile(known).catch(() => undefined))
    const before = community?.get(profile, id)?.profile
    if (opened?.id !== id) return false
    return !before || (opened.profile.number >= before.number && goesOn(before, opened.profile))
  },
})

/** The voice channel to which those are moved who went away from their computer; a community has one row of these. */
export const away = kind(37, 'community', growing({ channelId: field(1, text), minutes: field(2, u32) }))

/** Somebody who was asked to come and hasn't answered. */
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
  /** Among the channels of its category, also between two whole numbers. */
  position: field(7, f64),
  slowModeSeconds: field(8, u32),
  overwrites: field(9, list(Overwrite)),
  /** Bots on the server that may read it although it is encrypted. */
  serverReaders: field(10, list(text)),
})
export type Channel = Value<typeof Channel>
/** As channels begin, unless somebody wants it otherwise. */
export const newChannel: Channel = { ...emptyOf(Channel), encrypted: true }
/** The fields that decide for whom a channel is there, as a text to compare. */
const whoReads = (known: Channel | undefined) => {
  if (!known) return ''
  const { encrypted, overwrites, serverReaders } = known
  const seeing = overwrites.map(({ kind, targetId, allow, deny }) => [kind, targetId, allow & 1, deny & 1])
  return JSON.stringify([encrypted, serverReaders, seeing])
}

/** An encrypted channel stays one, and so does whatever people say to each other outside of communities. */
export const channel = kind(40, 'channel', Channel, {
  decidesWhoReads: (former, present) => whoReads(former) !== whoReads(present),
  isGenuine: (id, known, community) =>
    !known || (known.encrypted !== isOpenId(id) && (known.encrypted || community?.about?.kind === 'community')),
})

/**
 * What people write, sealed where the channel is encrypted: first under its message's key, then under the present one. Each
 * record that has these fields begins its own with the next number.
 */
const written = {
  authorId: field(1, text),
  device: field(2, text),
  keys: field(3, list(text)),
  box: field(4, bytes),
  signature: field(5, bytes),
  /** Signed with the rest: of two forms of the same thing the one with the higher number holds. */
  edition: field(20, u32),
}

/**
 * Where an announcement was written before it was copied here, and the signature of whoever has its channel followed. Pages
 * check both: no node brings anything else into a channel.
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

/** What somebody was at the moment when they wrote: whoever judges it later goes by this, and not by what they are by then. */
export const Author = growing({
  botKind: field(1, MemberKind),
  /** Neither filters nor limits held them up. */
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
  /** Of an announcement from another community. It stays readable, as it is there. */
  origin: field(10, optional(Origin)),
  /** The node notes it with the message and with each edit. */
  author: field(11, optional(Author)),
})
export type Message = Value<typeof Message>
/** A message of the main list, and one in a thread: windows of a channel count only the first. */
export const message = kind(60, 'history', Message)
export const reply = kind(61, 'history', Message)

/** One person's reaction with one emoji. It is born with its message, so that a window holds both. */
export const Reaction = growing({ ...written, messageId: field(6, text), sentAt: field(7, u64) })
export type Reaction = Value<typeof Reaction>
export const reaction = kind(62, 'history', Reaction)

/** What one person votes in the poll of a message. Another vote takes its place. */
export const vote = kind(63, 'history', Reaction)
export const voteId = (messageId: string, userId: string) => `${messageId}.${userId}`

/** A message's text has no more characters. */
export const longestText = 4000

/** A message names no more people who came before it was sent: thousands may have. */
export const mostNewcomers = 50

/** Of a forum's post, and of the forum. */
export const mostTags = 20

export const mostButtons = 5
export const longestButton = 40

/** What the box of a message holds. */
export const Content = growing({
  text: field(1, text),
  /** The message that it answers: its id, its birth, and who wrote it. */
  replyTo: field(2, text),
  replyBorn: field(3, u64),
  replyAuthorId: field(4, text),
  missedCall: field(5, bool),
  ...attached,
  /** What a bot offers to press, by their labels. */
  buttons: field(20, listUpTo(mostButtons, textUpTo(longestButton))),
  /** Who came to read between writing and sending. */
  newcomers: field(13, listUpTo(mostNewcomers, text)),
  /** Of a forum's post, whose title is the first line. */
  tags: field(21, listUpTo(mostTags, u32)),
})
export type Content = Value<typeof Content>

export const noContent = emptyOf(Content)

export const textContent = (text: string): Content => ({ ...noContent, text })

// Rows that a node keeps for itself.

/** What an account's device seals the recovery words with; the row is named after the device. */
export const wordsSecret = kind(120, 'office', growing({ secret: field(1, bytes) }))

/** When the node first met an account, which may say anything of its own age; the row lies in its office, under an empty id. */
export const firstSeen = kind(121, 'office', growing({ at: field(1, u64) }))

/** That the node was started; the row is born with the number from which that start counts. */
export const nodeStart = kind(122, 'node', growing({}))

/** Where a community has gone from here; the row has its id, and stays when nobody is left here. */
export const goneTo = kind(132, 'node', growing({ address: field(1, text) }))

/** A key of a large channel, sealed to the groups of its readers. The row is named after the key. */
export const groupedKey = kind(85, 'office', growing(key))

/** The key that a set of devices writes under; the row is named after the set. */
export const presentKey = kind(80, 'office', growing({ keyId: field(1, text) }))

const Ban = growing({ by: field(1, text), at: field(2, u64) })
export const ban = kind(81, 'office', Ban)

/** The timeout of somebody who has left: it still holds if they come back. */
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
  /** Anybody finds it in the directory, and it lets people in only while its community is listed there. */
  isPublic: field(5, bool),
})
export type InviteLink = Value<typeof InviteLink>
export const inviteLink = kind(83, 'node', InviteLink)
