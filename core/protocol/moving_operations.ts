/**
 * Bringing a community from one node to another. Nodes never talk to each other: the owner's page carries everything over,
 * sealed as it is and with all that opens it, and every member's page comes after it with the member's read marks.
 */
import {
  bool,
  bytes,
  list,
  nothing,
  optional,
  settled,
  text,
  u8,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { SignedProfile } from '../model/profile'
import { About, InviteLink, type Message } from '../model/rows'
import { nodeOperation } from './node_operation'
import { Decision } from './node_operations'

/** What a node says of a community that it keeps no longer, or not yet. */
export const hasMoved = 'the community has moved to another node'

/** A row as one node has it and the other takes it. */
const CarriedRow = settled({ kind: u8, id: text, value: optional(bytes), sealedWith: optional(text), born: u64 })
export type CarriedRow = Value<typeof CarriedRow>

const CarriedFile = growing({
  id: field(1, text),
  channelId: field(2, text),
  accountId: field(3, text),
  belongsTo: field(4, text),
  size: field(5, u32),
  /** Files are kept as long as if they had always been there. */
  storedAt: field(6, u64),
})
export type CarriedFile = Value<typeof CarriedFile>

/** Makes another member the owner. */
export const handOver = nodeOperation(
  1068,
  'handOver',
  { communityId: field(1, text), userId: field(2, text), signature: field(3, bytes) },
  nothing,
)

/**
 * Begins at the new node, which learns from the signatures of all its owners whose the community is, and keeps it closed until
 * the present one comes in.
 */
export const expectCommunity = nodeOperation(
  1060,
  'expectCommunity',
  {
    about: field(1, About),
    profiles: field(2, list(SignedProfile)),
    /** What becomes of old files, as its owner chose. */
    storage: field(3, optional(growing({ oldestFirst: field(1, bool), keepDays: field(2, u32) }))),
  },
  nothing,
)

/** The files that there are to carry, and the number of the node's latest change. */
export const listBelongings = nodeOperation(
  1061,
  'listBelongings',
  {
    communityId: field(1, text),
    /** Who carries the last of it has nobody change anything meanwhile. */
    pause: field(2, bool),
  },
  growing({ files: field(2, list(CarriedFile)), latest: field(3, u64) }),
)

const CarriedRows = list(growing({ scope: field(1, text), rows: field(2, list(CarriedRow)) }))
/** How far the rows of a community were taken: up to a change in one of its scopes. */
const Reached = growing({ scope: field(1, text), change: field(2, u64) })
export type Reached = Value<typeof Reached>

/**
 * What of a community changed after one number and up to another, with the keys of all its members; in pieces, of which each
 * names what the next goes on from.
 */
export const takeRows = nodeOperation(
  1070,
  'takeRows',
  {
    communityId: field(1, text),
    after: field(2, u64),
    upTo: field(3, u64),
    reached: field(4, optional(Reached)),
  },
  growing({ carried: field(1, CarriedRows), reached: field(2, optional(Reached)) }),
)

export const bringRows = nodeOperation(
  1071,
  'bringRows',
  { communityId: field(1, text), carried: field(2, CarriedRows) },
  nothing,
)

const Links = list(growing({ code: field(1, text), link: field(2, InviteLink) }))

/** The invite links that lead into a community. */
export const takeLinks = nodeOperation(1097, 'takeLinks', { communityId: field(1, text) }, Links)

export const bringLinks = nodeOperation(
  1098,
  'bringLinks',
  { communityId: field(1, text), links: field(2, Links) },
  nothing,
)

/** The node to which an invite link leads by now; empty where it leads no further. */
export const followLink = nodeOperation(1099, 'followLink', { code: field(1, text) }, text)

export const bringFile = nodeOperation(
  1064,
  'bringFile',
  { communityId: field(1, text), file: field(2, CarriedFile), from: field(3, u32), piece: field(4, bytes) },
  nothing,
)

/** Closes the community at the old node; false when something changed after a number, which is to be carried first. */
export const moveAway = nodeOperation(
  1065,
  'moveAway',
  { communityId: field(1, text), address: field(2, text), upTo: field(3, u64) },
  bool,
)

/** Who keeps a community. A node that doesn't says where it has gone from there, or from where it is being brought. */
export const findKeeper = nodeOperation(
  1069,
  'findKeeper',
  { communityId: field(1, text) },
  growing({ isHere: field(1, bool), address: field(2, text), isComing: field(3, bool) }),
)

/** Comes in at the new node, as the member that one was at the old one, and having read as much. */
export const comeAfter = nodeOperation(
  1066,
  'comeAfter',
  {
    communityId: field(1, text),
    marks: field(2, list(Decision)),
    /** Of the invite link by which they had come to the old one. */
    code: field(3, text),
  },
  nothing,
)

/** No node is asked about more at once. */
export const mostCompared = 10_000

/**
 * What of a channel's history the node lacks, and what it has as it was before it was changed, among rows that are named with
 * their editions.
 */
export const compareWritten = nodeOperation(
  1103,
  'compareWritten',
  {
    communityId: field(1, text),
    channelId: field(2, text),
    written: field(3, list(growing({ kind: field(1, u8), id: field(2, text), edition: field(3, u32) }))),
  },
  growing({ missing: field(1, list(text)), older: field(2, list(text)) }),
)

/** Nothing that was deleted is changed any more. */
export const deletedEdition = 0xffff_ffff
export const editionOf = ({ withdrawn, edition }: Pick<Message, 'withdrawn' | 'edition'>) =>
  withdrawn ? deletedEdition : edition

/** The last thing at the old node, which keeps nothing when everybody has done it. */
export const leaveBehind = nodeOperation(1067, 'leaveBehind', { communityId: field(1, text) }, nothing)
