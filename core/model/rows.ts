/**
 * Everything that home nodes keep and pages copy, declared once for both: rows of one kind each, in scopes. Whoever may
 * read a scope may read all of it. All changes of a node are numbered in one sequence: a row knows the number at which it
 * was born and that of its last change.
 */
import {
  bool,
  bytes,
  type Codec,
  decode,
  fields,
  list,
  optional,
  text,
  u8,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { attached } from './attached'
import { field, growing } from './growing'
import { KnownProfile } from './profile'

export interface Kind<T> {
  readonly number: number
  readonly codec: Codec<T>
}

const kind = <T>(number: number, codec: Codec<T>): Kind<T> => ({ number, codec })

/** A record that says nothing. */
const empty = <T>(codec: Codec<T>) => decode(codec, new Uint8Array(1))

/** A row as it travels; without a value it was deleted. */
export const Row = fields({
  scope: text,
  kind: u8,
  id: text,
  value: optional(bytes),
  born: u64,
  changed: u64,
})
export type Row = Value<typeof Row>

export const channelScope = (communityId: string, channelId: string) => `${communityId}/${channelId}`

/** The community and the channel of a scope; a scope without a channel is the community's own, or an account's. */
export const placeOf = (scope: string) => {
  const [communityId = '', channelId] = scope.split('/')
  return { communityId, channelId }
}

// Rows of an account, read by its devices.

/** A community or conversation that the account is in; its id is the row's. */
export const membership = kind(1, growing({}))

/** Another node that the account deals with; its address is the row's id. */
export const otherNode = kind(2, growing({}))

/** An invitation to the community or conversation that the row is named after. */
export const Invitation = growing({
  kind: field(text, 'community'),
  node: field(text, ''),
  inviterId: field(text, ''),
  inviterName: field(text, ''),
})
export type Invitation = Value<typeof Invitation>
export const invitation = kind(3, Invitation)

/** How far a channel was read, by the birth of the last row seen. The row is named after the channel's scope. */
export const readMark = kind(4, growing({ upTo: field(u64, 0) }))

/** Somebody whose messages the account doesn't want to see; their id is the row's. */
export const blocked = kind(5, growing({}))

/** What the person chose to be shown as: "online", "idle", "dnd" or "invisible". */
export const chosenStatus = kind(6, growing({ status: field(text, 'online') }))

export const KeyBox = fields({ deviceId: text, box: bytes })
export type KeyBox = Value<typeof KeyBox>

/** A key under which a community's members write, sealed to the account's devices. The row is named after the key. */
export const SealedKey = growing({
  communityId: field(text, ''),
  /** The set of devices that the key was made for. */
  readers: field(text, ''),
  makerId: field(text, ''),
  makerDevice: field(text, ''),
  signature: field<Uint8Array>(bytes, new Uint8Array()),
  /** The public half of the key pair that every box was sealed with. */
  sealedWith: field<Uint8Array>(bytes, new Uint8Array()),
  boxes: field<readonly KeyBox[]>(list(KeyBox), []),
  /** Of several keys for the same devices the one with the highest number is used. */
  number: field(u64, 0),
})
export type SealedKey = Value<typeof SealedKey>
export const sealedKey = kind(7, SealedKey)

// Rows of a community or conversation, read by its members.

export const About = growing({
  /** "community", "direct" or "group" */
  kind: field(text, 'community'),
  name: field(text, ''),
  ownerId: field(text, ''),
  createdAt: field(u64, 0),
  /** A file of the node. */
  picture: field(text, ''),
  /** What its id was made from. */
  seed: field(text, ''),
  /** The node that keeps it when this one doesn't: after a move, or before it is over. */
  keptBy: field(text, ''),
})
export type About = Value<typeof About>
export const noAbout = empty(About)

/** A community is named after the digest of this: nobody begins one under the id of something that isn't theirs. */
export const beginningOf = ({ kind, seed }: Pick<About, 'kind' | 'seed'>) => `velwyn ${kind} ${seed}`

/** What two people's conversation begins with, whichever of them is first. */
export const seedOfTwo = (...people: readonly [string, string]) => [...people].sort().join(' ')

/** What the community is; the row is named after it. */
export const about = kind(20, About)

export const Category = growing({ name: field(text, ''), position: field(u32, 0) })
export type Category = Value<typeof Category>
export const category = kind(21, Category)

export const Role = growing({
  name: field(text, ''),
  /** Higher ones stand above lower ones; that of everyone is 0. */
  rank: field(u32, 0),
  permissions: field(u32, 0),
  color: field<number | undefined>(optional(u32), undefined),
})
export type Role = Value<typeof Role>
export const role = kind(22, Role)

export const Member = growing({
  /** The node's number when they came: what was born before was said without them. */
  since: field(u64, 0),
  joinedAt: field(u64, 0),
  roleIds: field<readonly number[]>(list(u32), []),
  nickname: field(text, ''),
  timeoutUntil: field(u64, 0),
  timeoutReason: field(text, ''),
})
export type Member = Value<typeof Member>
export const member = kind(23, Member)

/** Who somebody is. It stays when they leave, for the messages they wrote. */
export const profile = kind(24, KnownProfile)

/** Somebody who was asked to come and hasn't answered. */
export const invited = kind(25, growing({ by: field(text, '') }))

export const Emoji = growing({
  /** "emoji", "sticker" or "sound" */
  kind: field(text, 'emoji'),
  name: field(text, ''),
  animated: field(bool, false),
  fileId: field(text, ''),
})
export type Emoji = Value<typeof Emoji>
export const emoji = kind(26, Emoji)

// Rows of a channel, read by those who see it.

const Overwrite = fields({ kind: text, targetId: text, allow: u32, deny: u32 })
export type Overwrite = Value<typeof Overwrite>

export const Channel = growing({
  name: field(text, ''),
  topic: field(text, ''),
  /** "text", "forum" or "announcement" */
  kind: field(text, 'text'),
  isVoice: field(bool, false),
  encrypted: field(bool, false),
  categoryId: field<number | undefined>(optional(u32), undefined),
  position: field(u32, 0),
  slowModeSeconds: field(u32, 0),
  overwrites: field<readonly Overwrite[]>(list(Overwrite), []),
})
export type Channel = Value<typeof Channel>
export const channel = kind(40, Channel)

/** A pinned message; the row has its id. */
export const pin = kind(41, growing({ by: field(text, ''), at: field(u64, 0), born: field(u64, 0) }))

/** What people write, sealed where the channel is encrypted: first under its message's key, then under the present one. */
const written = {
  authorId: field(text, ''),
  device: field(text, ''),
  keys: field<readonly string[]>(list(text), []),
  box: field<Uint8Array>(bytes, new Uint8Array()),
  signature: field<Uint8Array>(bytes, new Uint8Array()),
}

export const Message = growing({
  ...written,
  sentAt: field(u64, 0),
  editedAt: field(u64, 0),
  withdrawn: field(bool, false),
  /** The message whose thread it was written into; empty in the main list. */
  threadId: field(text, ''),
})
export type Message = Value<typeof Message>
/** A message of the main list, and one in a thread: windows of a channel count only the first. */
export const message = kind(60, Message)
export const reply = kind(61, Message)

/** One person's reaction with one emoji. It is born with its message, so that a window holds both. */
export const Reaction = growing({ ...written, messageId: field(text, ''), sentAt: field(u64, 0) })
export type Reaction = Value<typeof Reaction>
export const reaction = kind(62, Reaction)

/** What one person votes in the poll of a message. Another vote takes its place. */
export const vote = kind(63, Reaction)
export const voteId = (messageId: string, userId: string) => `${messageId}.${userId}`

/** Rows that a copy holds only from a certain birth on; all others of a scope are always copied. */
export const isHistory = (kindNumber: number) => kindNumber >= message.number

/** A message's text has no more characters. */
export const longestText = 4000

/** What the box of a message holds. */
export const Content = growing({
  text: field(text, ''),
  /** The message that it answers: its id, its birth, and who wrote it. */
  replyTo: field(text, ''),
  replyBorn: field(u64, 0),
  replyAuthorId: field(text, ''),
  missedCall: field(bool, false),
  ...attached,
})
export type Content = Value<typeof Content>

const noContent = empty(Content)

export const textContent = (text: string): Content => ({ ...noContent, text })

// Rows that a node keeps for itself.

/** The key that a set of devices writes under; the row is named after the set. */
export const presentKey = kind(80, growing({ keyId: field(text, '') }))

export const Ban = growing({ by: field(text, ''), at: field(u64, 0) })
export const ban = kind(81, Ban)

export const LogEntry = growing({
  action: field(text, ''),
  actorId: field(text, ''),
  memberId: field(text, ''),
  channelId: field(text, ''),
  role: field(text, ''),
  number: field(u32, 0),
  at: field(u64, 0),
})
export type LogEntry = Value<typeof LogEntry>
export const logEntry = kind(82, LogEntry)

const InviteLink = growing({
  communityId: field(text, ''),
  by: field(text, ''),
  until: field(u64, 0),
})
export const inviteLink = kind(83, InviteLink)

const kinds = new Map<number, Kind<unknown>>(
  [
    ...[membership, otherNode, invitation, readMark, blocked, chosenStatus, sealedKey],
    ...[about, category, role, member, profile, invited, emoji],
    ...[channel, pin, message, reply, reaction, vote],
    ...[presentKey, ban, logEntry, inviteLink],
  ].map((kind) => [kind.number, kind]),
)

/** Throws where a value isn't one of its kind. */
export const checkRow = (kindNumber: number, value: Uint8Array | undefined) => {
  const kind = kinds.get(kindNumber)
  if (kind && value) decode(kind.codec, value)
}

/** Rows in memory, by kind and id. */
export class RowSet {
  readonly #kinds = new Map<number, Map<string, unknown>>()

  /** Takes a row as it was kept or copied; one of a kind that a newer version knows is left alone. */
  take(kindNumber: number, id: string, value: Uint8Array | undefined) {
    const kind = kinds.get(kindNumber)
    if (kind && !isHistory(kindNumber)) this.put(kind, id, value && decode(kind.codec, value))
  }

  /** Each kind's values have the type of its codec: `take` and `put` are the only ways in. */
  all<T>({ number }: Kind<T>): ReadonlyMap<string, T> {
    return (this.#kinds.get(number) ?? nothing) as ReadonlyMap<string, T>
  }

  get<T>(kind: Kind<T>, id: string): T | undefined {
    return this.all(kind).get(id)
  }

  clear(except?: Kind<unknown>) {
    for (const [number, held] of this.#kinds) if (number !== except?.number) held.clear()
  }

  put<T>({ number }: Kind<T>, id: string, value: T | undefined) {
    let held = this.#kinds.get(number)
    if (!held) {
      held = new Map()
      this.#kinds.set(number, held)
    }
    if (value === undefined) held.delete(id)
    else held.set(id, value)
  }
}

const nothing: ReadonlyMap<string, never> = new Map<string, never>()
