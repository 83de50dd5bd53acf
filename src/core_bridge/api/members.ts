/** The members of a community. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, u64, unused, type Value } from '../wire'

/** Empty for a person, else the kind of bot. */
export const MemberKind = oneOf('', 'node', 'webhook', 'api', 'external')
export type MemberKind = Value<typeof MemberKind>

export const MemberView = record('MemberView', {
  userId: text,
  name: text, // display name
  unused3: unused(text),
  unused4: unused(text),
  unused5: unused(bool),
  rankLabel: text, // "Owner", the label of another rank, or empty
  roleIds: list(u32),
  rankHidden: bool, // the member is the owner: the list has a heading for that, and doesn't show the label
  isSelf: bool, // the member is the user
  nameColor: optional(u32), // colour of the name, 0xRRGGBB; absent: default
  canKick: bool, // the user may kick the member
  canBan: bool, // the user may ban the member
  canEditRoles: bool, // the user may change the member's roles
  canMakeOwner: bool, // the user may hand the ownership to the member
  botKind: MemberKind,
  canTimeout: bool, // the user may time the member out and end the timeout
  timeoutUntil: u64, // end of the member's timeout, milliseconds since 1970
  canMove: bool, // the user may move or disconnect the member in voice
  canMute: bool, // the user may mute the member for everyone
  canDeafen: bool, // the user may deafen the member for everyone
  serverMuted: bool, // muted by a moderator
  serverDeafened: bool, // deafened by a moderator
})
export type MemberView = Value<typeof MemberView>

export const MemberNameView = record('MemberNameView', {
  id: text, // the person's id
  name: text, // the person's name
  unused3: unused(text),
})
export type MemberNameView = Value<typeof MemberNameView>

export const maxNickname = syncOperation(163, {}, u32)
export const memberNames = asyncOperation(168, { communityId: text }, list(MemberNameView))
export const removeMember = asyncOperation(227, { communityId: text, userId: text, banned: bool }, nothing)
export const setNickname = asyncOperation(277, { communityId: text, userId: text, nickname: text }, nothing)
