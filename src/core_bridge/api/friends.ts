/** Friends and friend requests. */
import { asyncOperation } from '../operations'
import { list, nothing, oneOf, record, text, unused, type Value } from '../wire'

/** `incoming` is a friend request from the other person, `outgoing` one to them. */
export const Relation = oneOf('none', 'friend', 'incoming', 'outgoing', 'blocked')
export type Relation = Value<typeof Relation>

export const FriendView = record('FriendView', {
  id: text, // the person's id
  name: text, // the person's name
  unused3: unused(text),
  relation: Relation,
})
export type FriendView = Value<typeof FriendView>

export const FriendNewsView = record('FriendNewsView', {
  unused1: unused(text),
  name: text, // the person's name
  kind: oneOf('accepted', 'request'),
})
export type FriendNewsView = Value<typeof FriendNewsView>

export const acceptFriend = asyncOperation(1, { userId: text }, nothing)
export const addFriend = asyncOperation(5, { address: text }, nothing)
export const dropFriend = asyncOperation(80, { userId: text }, nothing)
export const friendNews = asyncOperation(105, {}, list(FriendNewsView))
export const friends = asyncOperation(106, {}, list(FriendView))
