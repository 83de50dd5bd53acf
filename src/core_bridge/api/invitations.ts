/** Ways into communities and conversations: invitations and links. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { CommunityKind } from './communities'

export const InviteView = record('InviteView', {
  id: u32, // the invitation's number, used to accept it
  inviterId: text, // the inviter's id
  inviterName: text, // the inviter's name
  serverAddress: text, // address of the server that holds the community
  kind: CommunityKind,
  present: text, // names of some who are there already; may be empty
  until: u64, // when the invitation ends, milliseconds since 1970
  serverReads: bool, // a bot on the server is in the conversation
})
export type InviteView = Value<typeof InviteView>

export const checkInvites = asyncOperation(39, {}, list(InviteView))
export const createInvite = asyncOperation(60, { communityId: text, validDays: u32 }, text)
export const invitePerson = asyncOperation(140, { communityId: text, userId: text, serverAddress: text }, nothing)
export const joinInvite = asyncOperation(142, { inviteId: u32 }, text)
export const joinLink = asyncOperation(143, { joinAddress: text }, text)
export const setShortLink = asyncOperation(284, { communityId: text, vanity: optional(text) }, optional(text))
