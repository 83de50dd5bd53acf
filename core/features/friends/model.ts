/**
 * Records and operations for friends and friend requests. They are rows of an account at its home node. The account's pages
 * tell the other person's home node about changes.
 */
import { Relation } from '../../../src/core_bridge/core'
import { bool, nothing, oneOf, text, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { openProfile, SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

const Friend = growing({
  /** "none" if the friendship or request is over, and the other person's home node doesn't know that yet. */
  relation: field(1, Relation),
  /** The other person's profile when the row was made. */
  person: field(2, SignedProfile),
  since: field(3, u64),
  /** This account sent the request, so it is notified when the other person accepts. */
  asked: field(4, bool),
  /**
   * Set while the other person's home node doesn't know the present relation. It is the id of the change that tells it: sent
   * twice, that change counts once.
   */
  toTell: field(5, text),
  /** This account hasn't entered the conversation of the two yet. */
  toMeet: field(6, bool),
})
export type Friend = Value<typeof Friend>

/** A friend, or a request in either direction. The row's id is that of the other account. */
export const friend = kind(14, 'account', Friend, {
  isDecided: true,
  concernsAll: true,
  isGenuine: async (id, known) => !known || (await openProfile(known.person).catch(() => undefined))?.id === id,
})

/**
 * What a page tells the other person's home node: a request, a yes to their request, or that the friendship or request is over.
 */
export const FriendWord = oneOf('ask', 'yes', 'end')
export type FriendWord = Value<typeof FriendWord>

/** Stores a request to somebody at one's own home node. If they have sent one already, it is accepted. */
export const askFriend = nodeOperation(1501, 'askFriend', { person: field(1, SignedProfile) }, nothing)

/** Sent to the home node of `accountId`. The other person is the account that has signed in. */
export const tellFriend = nodeOperation(
  1502,
  'tellFriend',
  { accountId: field(1, text), word: field(2, FriendWord) },
  nothing,
)

/** Tells one's own home node that the other's knows about the change `told`, or has refused it. */
export const friendTold = nodeOperation(
  1503,
  'friendTold',
  { userId: field(1, text), told: field(2, text), refused: field(3, bool) },
  nothing,
)

/** This account has entered the conversation of the two. */
export const friendMet = nodeOperation(1504, 'friendMet', { userId: field(1, text) }, nothing)
