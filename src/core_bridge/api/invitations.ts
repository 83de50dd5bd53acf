/** Invitations and links to communities and conversations. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { CommunityKind } from './communities'

export const InviteView = record('InviteView', {
  id: u32, // the invitation's number, used to accept it
  inviterId: text,
  inviterName: text,
  serverAddress: text, // address of the server that holds the community
  kind: CommunityKind,
  present: text, // names of some of its members; may be empty
  until: u64, // when the invitation ends, milliseconds since 1970
  serverReads: bool, // the conversation has a bot that runs on the server, which can therefore read it
})
export type InviteView = Value<typeof InviteView>

export const checkInvites = asyncOperation(39, {}, list(InviteView))
/** Returns the invite link. */
export const createInvite = asyncOperation(60, { communityId: text, validDays: u32 }, text)
export const invitePerson = asyncOperation(140, { communityId: text, userId: text, serverAddress: text }, nothing)
/** Like `joinLink`, returns the community's id. */
export const joinInvite = asyncOperation(142, { inviteId: u32 }, text)
export const joinLink = asyncOperation(143, { joinAddress: text }, text)
/** Gives the community a short link that ends with `vanity`, and returns it. Without `vanity` the directory shows none. */
export const setShortLink = asyncOperation(284, { communityId: text, vanity: optional(text) }, optional(text))
