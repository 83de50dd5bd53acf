/**
 * How a community moves from one node to another. Nodes never talk to each other: the owner's page copies everything, still
 * sealed and with the sealed keys. Then each member's page joins at the new node and brings the member's read marks along.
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
import { About, Handover, InviteLink, type Message } from '../model/rows'
import { nodeOperation } from './node_operation'
import { Decision } from './node_operations'

/** The refusal of a node that isn't a community's keeper any more, or not yet. */
export const communityMoved = 'the community has moved to another node'

/** A row as it is copied from the old node to the new one. */
const CarriedRow = settled({ kind: u8, id: text, value: optional(bytes), sealedWith: optional(text), born: u64 })
export type CarriedRow = Value<typeof CarriedRow>

const CarriedFile = growing({
  id: field(1, text),
  channelId: field(2, text),
  /** Who uploaded it. */
  accountId: field(3, text),
  /** The message or emoji that uses it. */
  belongsTo: field(4, text),
  size: field(5, u32),
  /** When the file was first stored: the time for which files are kept doesn't begin again with a move. */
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
 * Tells a restored node of handovers that it has lost. `profiles` are those of the owners. It accepts what it had accepted
 * before, or what the owner that it knows has signed.
 */
export const bringHandovers = nodeOperation(
  1072,
  'bringHandovers',
  { communityId: field(1, text), handovers: field(2, list(Handover)), profiles: field(3, list(SignedProfile)) },
  nothing,
)

/**
 * The first step at the new node. The signed handovers in `about` prove to it who owns the community. It keeps the community
 * closed until the owner joins.
 */
export const expectCommunity = nodeOperation(
  1060,
  'expectCommunity',
  {
    about: field(1, About),
    profiles: field(2, list(SignedProfile)),
    /** The owner's choice: whether old files make room for new ones, and for how long files are kept (0 is for ever). */
    storage: field(3, optional(growing({ oldestFirst: field(1, bool), keepDays: field(2, u32) }))),
  },
  nothing,
)

/**
 * Lists the files to copy, and names the node's latest change. There may be hundreds of thousands of files: `after` asks for one
 * part of them, and is 0 for the first part and `next` of the former answer for the others. Earlier versions get all at once.
 */
export const listBelongings = nodeOperation(
  1061,
  'listBelongings',
  {
    communityId: field(1, text),
    /** Refuses changes for a moment, while the last part is copied. */
    pause: field(2, bool),
    after: field(3, optional(u64)),
  },
  growing({ files: field(2, list(CarriedFile)), latest: field(3, u64), next: field(4, optional(u64)) }),
)

const CarriedRows = list(growing({ scope: field(1, text), rows: field(2, list(CarriedRow)) }))
/** How far a community's rows were read: up to this change in this scope. */
const Reached = growing({ scope: field(1, text), change: field(2, u64) })
export type Reached = Value<typeof Reached>

/**
 * Reads the rows of a community that changed after one number and up to another, with the keys of all members. The answer is
 * one part of them; its `reached` has to be sent with the next call.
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

/** Reads the invite links of a community. */
export const takeLinks = nodeOperation(1097, 'takeLinks', { communityId: field(1, text) }, Links)

export const bringLinks = nodeOperation(
  1098,
  'bringLinks',
  { communityId: field(1, text), links: field(2, Links) },
  nothing,
)

/** The node to which an invite link's community has moved from here; empty if it hasn't moved. */
export const followLink = nodeOperation(1099, 'followLink', { code: field(1, text) }, text)

export const bringFile = nodeOperation(
  1064,
  'bringFile',
  { communityId: field(1, text), file: field(2, CarriedFile), from: field(3, u32), piece: field(4, bytes) },
  nothing,
)

/**
 * Closes the community at the old node. Returns false if something changed after `upTo`: that has to be copied first. With
 * `stay`, the node refuses if the community has come back to it since.
 */
export const moveAway = nodeOperation(
  1065,
  'moveAway',
  { communityId: field(1, text), address: field(2, text), upTo: field(3, u64), stay: field(4, optional(text)) },
  bool,
)

/**
 * Asks a node whether it is the keeper of a community. If not, it names the node to which the community has moved, or from
 * which it is being moved here. `isLost`: it knows nothing of the community, not even after a day. If the community has moved
 * there, the node was restored from a backup from before that.
 */
export const findKeeper = nodeOperation(
  1069,
  'findKeeper',
  { communityId: field(1, text) },
  growing({ isHere: field(1, bool), address: field(2, text), isComing: field(3, bool), isLost: field(4, bool) }),
)

/** Opens a community again at the node that it has left, because the node at `address`, to which it has moved, has lost it. */
export const reopen = nodeOperation(1104, 'reopen', { communityId: field(1, text), address: field(2, text) }, nothing)

/**
 * Joins a moved community at the new node, with the same roles and read marks as at the old one. The owner comes first: their
 * call opens the community there.
 */
export const comeAfter = nodeOperation(
  1066,
  'comeAfter',
  {
    communityId: field(1, text),
    marks: field(2, list(Decision)),
    /** The code of the invite link by which the person had joined at the old node. */
    code: field(3, text),
  },
  nothing,
)

/** How many rows `compareWritten` accepts in one call. */
export const mostCompared = 10_000

/**
 * Finds out what people wrote at a former node after the community had moved (`page/rewriting.ts`). Returns the ids of the rows
 * that this node lacks, and of those that it has in an older edition.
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

/** Higher than all others, so that a deleted message can't be changed any more. */
export const deletedEdition = 0xffff_ffff
export const editionOf = ({ withdrawn, edition }: Pick<Message, 'withdrawn' | 'edition'>) =>
  withdrawn ? deletedEdition : edition

/** Leaves the community at the old node: the last step. */
export const leaveBehind = nodeOperation(1067, 'leaveBehind', { communityId: field(1, text) }, nothing)
