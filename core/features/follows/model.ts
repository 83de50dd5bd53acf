/**
 * Announcement channels that are followed from other communities. The source's node keeps who follows; that of the follower
 * asks for what is new, and copies it.
 */
import { MemberKind } from '../../../src/core_bridge/core'
import { bool, bytes, list, nothing, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { Starts } from '../../model/past'
import { SignedProfile } from '../../model/profile'
import { Origin } from '../../model/rows'
import { nodeOperation } from '../../protocol/node_operation'

/** In the channel that receives: what it follows, and by whose choice. */
const Follow = growing({
  title: field(1, text),
  by: field(2, text),
  /** The source gives nothing out any more. The row stays, so that people learn of it. */
  hasEnded: field(3, bool),
})
export const follow = kind(48, 'channel', Follow, { staysBehind: true })

/** All that a node follows, in the rows of `follow` by their ids. */
export const sourcesScope = officeScope('follows')

export const Source = growing({
  communityId: field(1, text),
  channelId: field(2, text),
  /** The node that keeps what is followed. */
  address: field(3, text),
  /** Without a message: the channel, and who has it followed. */
  origin: field(4, Origin),
  /** What the source's node wants to hear, and only this one knows. */
  secret: field(5, text),
  /** The source's latest change that was copied. */
  after: field(6, u64),
  /** The latest starts of the source's node then. */
  starts: field(7, Starts),
})
export type Source = Value<typeof Source>
export const source = kind(130, 'node', Source)

/** At the source: who takes its announcements elsewhere. The row has the id of the follow. */
export const follower = kind(
  131,
  'office',
  growing({ channelId: field(1, text), by: field(2, text), secretDigest: field(3, text), since: field(4, u64) }),
)

/** What a source tells a follower. */
const Post = growing({
  id: field(1, text),
  authorId: field(2, text),
  device: field(3, text),
  box: field(4, bytes),
  signature: field(5, bytes),
  edition: field(6, u32),
  sentAt: field(7, u64),
  editedAt: field(8, u64),
  withdrawn: field(9, bool),
  /** A bot looks like one everywhere. */
  botKind: field(10, MemberKind),
})
export const Posts = growing({
  /** Everything up to this change of the source. */
  upTo: field(1, u64),
  isAll: field(2, bool),
  posts: field(3, list(Post)),
  /** Of those who wrote them, or are named there. */
  profiles: field(4, list(SignedProfile)),
  /** The community lives at another node. */
  movedTo: field(5, text),
  /** By these its node knows again whose number the follower has. */
  starts: field(6, Starts),
})
export type Posts = Value<typeof Posts>

export const mostFollows = 50
/** That one account has begun, in all communities of a node, and for how many a member gives out a community's channels. */
export const mostFollowsOfOne = 200
export const mostFollowersOfOne = 20

/** Lets somebody who knows a secret have what is announced from now on; the answer is the number from which. */
export const lendChannel = nodeOperation(
  1601,
  'lendChannel',
  { communityId: field(1, text), channelId: field(2, text), followId: field(3, text), secretDigest: field(4, text) },
  u64,
)

/** Takes that back where the other end refused it. */
export const endLending = nodeOperation(
  1605,
  'endLending',
  { communityId: field(1, text), followId: field(2, text) },
  nothing,
)

/** Has announcements copied into a channel. */
export const receive = nodeOperation(
  1602,
  'receive',
  { followId: field(1, text), title: field(2, text), source: field(3, Source) },
  nothing,
)

/** What a community follows, for its owner, who takes it along to another node. */
export const listSources = nodeOperation(
  1604,
  'listSources',
  { communityId: field(1, text) },
  list(growing({ followId: field(1, text), title: field(2, text), source: field(3, Source) })),
)

/** How many follow each channel of a community. */
export const countFollowers = nodeOperation(
  1603,
  'countFollowers',
  { communityId: field(1, text) },
  list(growing({ channelId: field(1, text), count: field(2, u32) })),
)
