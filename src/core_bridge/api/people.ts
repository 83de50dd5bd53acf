/** Profiles, friends and blocks, and the lock of the application. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const RoleChipView = record('RoleChipView', {
  name: text, // the role's name
  color: optional(u32), // the role's colour 0xRRGGBB; absent: none
})
export type RoleChipView = Value<typeof RoleChipView>

export const ProfileView = record('ProfileView', {
  id: text, // the person's id
  name: text, // display name
  address: text, // the person's full address, used to add them; may be empty
  about: text, // the about text; may be empty
  color: optional(u32), // banner colour 0xRRGGBB; absent: derived from the id
  hasBanner: bool, // the person has a banner picture
  status: text, // the user's own presence, shown on the user's own card
  accountCreatedAt: u64, // time the account was created, milliseconds since 1970; 0: unknown
  joinedAt: u64, // time of joining the community, milliseconds since 1970; 0: unknown
  isOwner: bool, // the person owns the card's community
  roles: list(RoleChipView), // the person's roles in the card's community
  relation: text, // "friend", "incoming", "outgoing" or another word for none
  isSelf: bool, // the person is the user
  unused14: bool,
  verification: text, // "no", "verified" or "changed"
  nickname: text, // name in the card's community; empty: none
  canSetNickname: bool, // the user may set the person's nickname
  nodeKeyChanged: bool, // the person's server changed its key: a warning is shown
})
export type ProfileView = Value<typeof ProfileView>

export const acceptFriend = asyncOperation(1, { userId: text }, nothing)
export const addFriend = asyncOperation(5, { address: text }, nothing)
export const bannerPicture = asyncOperation(14, { userId: text }, optional(bytes))
export const blockPerson = asyncOperation(16, { userId: text }, nothing)
export const dismissNodeKeyWarning = asyncOperation(78, { userId: text }, nothing)
export const dropFriend = asyncOperation(80, { userId: text }, nothing)
export const maxNickname = syncOperation(163, {}, u32)
export const profile = asyncOperation(213, { userId: text, communityId: optional(text) }, ProfileView)
export const resetPin = asyncOperation(235, { recoveryWords: text, secret: text, isPassphrase: bool }, nothing)
export const setNickname = asyncOperation(277, { communityId: text, userId: text, nickname: text }, nothing)
export const setPin = asyncOperation(279, { secret: text, isPassphrase: bool }, nothing)
export const setProfile = asyncOperation(
  280,
  { about: text, color: optional(u32), banner: optional(bytes), hasBanner: bool },
  list(text),
)
