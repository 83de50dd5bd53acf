/**
 * Bringing a community from one node to another. Nodes never talk to each other: the owner's page carries everything over,
 * sealed as it is, and every member's page comes after it with the member's keys and read marks.
 */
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
import { About } from '../model/rows'

/** What a node says of a community that it keeps no longer, or not yet. */
export const hasMoved = 'the community has moved to another node'

/** A row as one node has it and the other takes it. */
const CarriedRow = fields({ kind: u8, id: text, value: optional(bytes), sealedWith: optional(text), born: u64 })
export type CarriedRow = Value<typeof CarriedRow>

const CarriedFile = fields({ id: text, channelId: text, accountId: text, belongsTo: text, size: u32 })

/** Begins at the new node, which keeps the community closed until its owner comes in. */
export const expectCommunity = remoteOperation(1060, 'expectCommunity', { about: About }, nothing)

/** What there is to carry, and the number of the node's latest change. */
export const listBelongings = remoteOperation(
  1061,
  'listBelongings',
  { communityId: text },
  fields({ scopes: list(text), files: list(CarriedFile), latest: u64 }),
)

/** Rows of a scope that changed after a number; where there are more, `upTo` is the number to go on from. */
export const takeRows = remoteOperation(
  1062,
  'takeRows',
  { communityId: text, scope: text, after: u64 },
  fields({ rows: list(CarriedRow), upTo: u64, more: bool }),
)

export const bringRows = remoteOperation(
  1063,
  'bringRows',
  { communityId: text, scope: text, rows: list(CarriedRow) },
  nothing,
)

export const bringFile = remoteOperation(
  1064,
  'bringFile',
  { communityId: text, file: CarriedFile, from: u32, piece: bytes },
  nothing,
)

/** Closes the community at the old node; false when something changed after a number, which is to be carried first. */
export const moveAway = remoteOperation(1065, 'moveAway', { communityId: text, address: text, upTo: u64 }, bool)

/** Comes in at the new node, as the member that one was at the old one. */
export const comeAfter = remoteOperation(1066, 'comeAfter', { communityId: text }, nothing)

/** The last thing at the old node, which keeps nothing when everybody has done it. */
export const leaveBehind = remoteOperation(1067, 'leaveBehind', { communityId: text }, nothing)
