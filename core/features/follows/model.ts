/**
 * Records and operations for announcement channels that are followed from other communities. The source's node stores who
 * follows; the follower's node asks it for new posts, and copies them.
 */
import { MemberKind } from '../../../src/core_bridge/core'
import { bool, bytes, list, nothing, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing, Signature, textUpTo } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { Starts } from '../../model/past'
import { SignedProfile } from '../../model/profile'
import { Origin } from '../../model/rows'
import { nodeOperation } from '../../protocol/node_operation'

/** A row in the channel that gets the copies: the source's name, and who set up the follow. */
const Follow = growing({
  title: field(1, text),
  by: field(2, text),
  /** The source no longer gives out posts. The row stays, so that people see that. */
  hasEnded: field(3, bool),
})
/** When a community moves, its owner's page sets up its follows at the new node (`listSources`). */
export const follow = kind(48, 'channel', Follow, { staysBehind: true })

/** The scope with the sources of all follows on a node, by the ids of their `follow` rows. */
export const sourcesScope = officeScope('follows')

export const Source = growing({
  /** The channel that gets the copies. */
  communityId: field(1, text),
  channelId: field(2, text),
  /** The address of the source's node. */
  address: field(3, text),
  /** The followed channel, and who set up the follow. `messageId` is empty here. */
  origin: field(4, Origin),
  /** The source's node gives out posts only with this secret, of which it has the digest. */
  secret: field(5, text),
  /** The source's latest change that was copied. */
  after: field(6, u64),
  /** The starts of the source's node from which `after` counts (`model/past.ts`). */
  starts: field(7, Starts),
})
export type Source = Value<typeof Source>
export const source = kind(130, 'node', Source)

/**
 * A row at the source for each follow of its channels. It has the id of the `follow` row. Posts from before the change `since`
 * aren't given out.
 */
export const follower = kind(
  131,
  'office',
  growing({
    channelId: field(1, text),
    by: field(2, text),
    secretDigest: field(3, text),
    since: field(4, u64),
    /** The channel was private already when it was followed. Otherwise the follow ends if it becomes private. */
    ofPrivate: field(5, bool),
  }),
)

/** An altered source may send any amount, which would hold up everybody who reads the channel. */
const idUpToItsLength = textUpTo(26)
/** An announcement as the source's node gives it out. */
const Post = growing({
  id: field(1, idUpToItsLength),
  authorId: field(2, idUpToItsLength),
  device: field(3, idUpToItsLength),
  box: field(4, bytes),
  signature: field(5, Signature),
  edition: field(6, u32),
  sentAt: field(7, u64),
  editedAt: field(8, u64),
  withdrawn: field(9, bool),
  /** Which kind of bot wrote it, so that copies are marked too; empty for people. */
  botKind: field(10, MemberKind),
})
export const Posts = growing({
  /** The answer covers the source's changes up to this number. */
  upTo: field(1, u64),
  /** There are no changes after `upTo`. */
  isAll: field(2, bool),
  posts: field(3, list(Post)),
  /** The profiles of authors, and of people whom the posts mention. */
  profiles: field(4, list(SignedProfile)),
  /** The address of the community's new node, if it has moved. */
  movedTo: field(5, text),
  /**
   * The latest starts of the source's node. The follower sends them back with `upTo`: after a restore from a backup, the node
   * can tell by them which of its changes that number means.
   */
  starts: field(6, Starts),
})
export type Posts = Value<typeof Posts>

/** How many channels a community can follow. */
export const mostFollows = 50
/** Limits for one account: how many follows it can set up on a node, and how many of one community's channels. */
export const mostFollowsOfOne = 200
export const mostFollowersOfOne = 20
/** The name of a followed channel, with that of its community. */
export const longestTitle = 100

/**
 * Registers a follow at the source, which from then on gives out new announcements for the secret. Returns the number of the
 * source's latest change.
 */
export const lendChannel = nodeOperation(
  1601,
  'lendChannel',
  { communityId: field(1, text), channelId: field(2, text), followId: field(3, text), secretDigest: field(4, text) },
  u64,
)

/** Undoes `lendChannel` if the follower's node has refused the follow. */
export const endLending = nodeOperation(
  1605,
  'endLending',
  { communityId: field(1, text), followId: field(2, text) },
  nothing,
)

/** Starts to copy announcements into a channel. */
export const receive = nodeOperation(
  1602,
  'receive',
  { followId: field(1, text), title: field(2, text), source: field(3, Source) },
  nothing,
)

/** Lists a community's follows for its owner, whose page copies them to the new node when the community moves. */
export const listSources = nodeOperation(
  1604,
  'listSources',
  { communityId: field(1, text) },
  list(growing({ followId: field(1, text), title: field(2, text), source: field(3, Source) })),
)

/** How many follows each channel of a community has. */
export const countFollowers = nodeOperation(
  1603,
  'countFollowers',
  { communityId: field(1, text) },
  list(growing({ channelId: field(1, text), count: field(2, u32) })),
)
