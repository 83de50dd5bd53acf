/** Profiles: name, picture, banner and about text. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, optional, record, text, u32, u64, unused, type Value } from '../wire'
import { Relation } from './friends'
import { Status } from './presence'
import { Verification } from './security'

export const RoleChipView = record('RoleChipView', {
  name: text,
  color: optional(u32), // the role's colour 0xRRGGBB; absent: none
})
export type RoleChipView = Value<typeof RoleChipView>

/** A person's profile card. It may be opened in a community: then it also shows their name and roles there. */
export const ProfileView = record('ProfileView', {
  id: text, // the person's id
  name: text, // display name
  address: text, // the person's full address, used to add them; empty for bots
  about: text, // the about text; may be empty
  color: optional(u32), // banner colour 0xRRGGBB; absent: derived from the id
  hasBanner: bool, // the person has a banner picture
  status: Status, // the user's own, whoever the card is about: only the user's own card shows it
  accountCreatedAt: u64, // time the account was created, milliseconds since 1970; 0: unknown
  joinedAt: u64, // time of joining the community, milliseconds since 1970; 0: unknown
  isOwner: bool, // the person owns the card's community
  roles: list(RoleChipView), // the person's roles in the card's community
  relation: Relation,
  isSelf: bool, // the person is the user
  unused14: unused(bool),
  verification: Verification,
  nickname: text, // name in the card's community; empty: none
  canSetNickname: bool, // the user may set the person's nickname
  unused18: unused(bool),
})
export type ProfileView = Value<typeof ProfileView>

export const avatar = asyncOperation(13, { userId: text }, optional(bytes))
export const bannerPicture = asyncOperation(14, { userId: text }, optional(bytes))
export const profile = asyncOperation(213, { userId: text, communityId: optional(text) }, ProfileView)

// the next four have no result: their list is always empty
export const removeAvatar = asyncOperation(223, {}, list(text))
export const setAvatar = asyncOperation(260, { picture: bytes }, list(text))
export const setDisplayName = asyncOperation(269, { name: text }, list(text))
export const setProfile = asyncOperation(
  280,
  // without a `banner` the person keeps the present one, or has none if `hasBanner` is false
  { about: text, color: optional(u32), banner: optional(bytes), hasBanner: bool },
  list(text),
)
