/** Invitations, friends, status, events, updates and linking a device. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, type Value } from '../wire'
import { EventItemView } from './startup'

export const InviteView = record('InviteView', {
  id: u32, // the invitation's number, used to accept it
  inviterId: text, // the inviter's id
  inviterName: text, // the inviter's name
  serverAddress: text, // address of the server that holds the community
  kind: text, // "community", "direct" or "group"
})
export type InviteView = Value<typeof InviteView>

export const FriendView = record('FriendView', {
  id: text, // the person's id
  name: text, // the person's name
  unused3: text,
  relation: text, // "friend", "incoming" or "outgoing"
})
export type FriendView = Value<typeof FriendView>

export const FriendNewsView = record('FriendNewsView', {
  unused1: text,
  name: text, // the person's name
  kind: text, // "request" for a new request, another word for an accepted one
})
export type FriendNewsView = Value<typeof FriendNewsView>

export const CommandView = record('CommandView', {
  name: text, // command word without "/"
  description: text, // what the command does
  args: text, // hint for what follows the command; may be empty
  botName: text, // name of the bot that offers it
})
export type CommandView = Value<typeof CommandView>

export const UpdateView = record('UpdateView', {
  version: text, // the new version
  notes: text, // release notes; may be empty
  unused3: bool,
  downloadPlace: text, // where to get the update, shown with active links
})
export type UpdateView = Value<typeof UpdateView>

export const InstallStep = record('InstallStep', {
  program: text, // program to start
  programArguments: list(text), // its arguments
})
export type InstallStep = Value<typeof InstallStep>

export const LinkView = record('LinkView', {
  code: text, // pairing code to type on the new device
  qr: text, // content of the QR code
})
export type LinkView = Value<typeof LinkView>

export const botCommands = asyncOperation(20, { communityId: text }, list(CommandView))
export const checkInvites = asyncOperation(39, {}, list(InviteView))
export const checkUpdate = asyncOperation(42, {}, optional(UpdateView))
export const dismissDeclined = asyncOperation(75, { conversationId: text }, nothing)
export const friendNews = asyncOperation(105, {}, list(FriendNewsView))
export const friends = asyncOperation(106, {}, list(FriendView))
export const installUpdate = asyncOperation(139, { dataDirectory: text }, InstallStep)
export const invitePerson = asyncOperation(140, { communityId: text, userId: text, serverAddress: text }, nothing)
export const joinInvite = asyncOperation(142, { inviteId: u32 }, text)
export const removeAvatar = asyncOperation(223, {}, list(text))
export const report = asyncOperation(
  231,
  { userId: text, communityId: optional(text), reason: text, text: text },
  nothing,
)
export const scheduledEvents = asyncOperation(245, { communityId: text, fresh: bool }, list(EventItemView))
export const setAvatar = asyncOperation(260, { picture: bytes }, list(text))
export const setStatus = asyncOperation(289, { status: text }, nothing)
export const startLink = asyncOperation(303, {}, LinkView)
export const statusOwn = asyncOperation(304, {}, text)
export const waitLink = asyncOperation(407, {}, bool)
