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
   * The id of the change that the other person's home node doesn't know yet; empty if it knows all. The change is sent with this
   * id, so that it counts once if it arrives twice.
   */
  unsentChange: field(5, text),
  /** The two have become friends, and this account's page hasn't entered their conversation yet. */
  conversationPending: field(6, bool),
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

/** Tells one's own home node that the other person's has stored a change, or refused it. */
export const friendChangeAnswered = nodeOperation(
  1503,
  'friendChangeAnswered',
  { userId: field(1, text), changeId: field(2, text), refused: field(3, bool) },
  nothing,
)

/** This account's page has entered the conversation with its new friend. */
export const conversationEntered = nodeOperation(1504, 'conversationEntered', { userId: field(1, text) }, nothing)
