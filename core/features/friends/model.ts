/** Friends and requests: rows of an account at its home node, and what the pages of one tell the home node of the other. */
import { Relation } from '../../../src/core_bridge/core'
import { bool, nothing, oneOf, text, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { openProfile, SignedProfile } from '../../model/profile'
import { nodeOperation } from '../../protocol/node_operation'

const Friend = growing({
  /** "none" where it is over, and the other's home node has still to hear of that. */
  relation: field(1, Relation),
  /** The person as they were then. */
  person: field(2, SignedProfile),
  since: field(3, u64),
  /** The account asked first: a yes is news to it. */
  asked: field(4, bool),
  /** The other's home node has still to hear how things stand; it hears of it once, under this id. */
  toTell: field(5, text),
  /** The conversation of the two is still to be entered. */
  toMeet: field(6, bool),
})
export type Friend = Value<typeof Friend>

/** Somebody who is a friend, wants to be one or was asked; their id is the row's. */
export const friend = kind(14, 'account', Friend, {
  isDecided: true,
  concernsAll: true,
  isGenuine: async (id, known) => !known || (await openProfile(known.person).catch(() => undefined))?.id === id,
})

/** What one says to the other: a request, a yes to theirs, or that it is over. */
export const FriendWord = oneOf('ask', 'yes', 'end')
export type FriendWord = Value<typeof FriendWord>

/** Asks somebody; where they have asked already, it is a yes. */
export const askFriend = nodeOperation(1501, 'askFriend', { person: field(1, SignedProfile) }, nothing)

/** Left at the home node of the person it is for, by whoever has signed in there. */
export const tellFriend = nodeOperation(
  1502,
  'tellFriend',
  { accountId: field(1, text), word: field(2, FriendWord) },
  nothing,
)

/** The other's home node has heard it, or refused for good. */
export const friendTold = nodeOperation(
  1503,
  'friendTold',
  { userId: field(1, text), told: field(2, text), refused: field(3, bool) },
  nothing,
)

export const friendMet = nodeOperation(1504, 'friendMet', { userId: field(1, text) }, nothing)
