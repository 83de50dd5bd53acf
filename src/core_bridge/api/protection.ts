/** Word filters, and protection against spam and sudden crowds of strangers. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, unused, type Value } from '../wire'

export const FiltersView = record('FiltersView', {
  words: list(text), // filtered words and phrases
  hide: bool, // filtered messages are sent but hidden; false: not sent
  links: oneOf('all', 'members', 'none'), // who may post links
  linkDays: u32, // with "members": days of membership before links are allowed
  blockInvites: bool, // invites to other communities are blocked
  canEdit: bool, // the user may change the filters
})
export type FiltersView = Value<typeof FiltersView>

export const ProtectionView = record('ProtectionView', {
  perMinute: u32, // messages per member and minute; 0: no limit
  mentionsPerMessage: u32, // mentions in one message; 0: no limit
  mentionsPerMinute: u32, // mentions per member and minute; 0: no limit
  joinWait: u32, // minutes that new members wait before posting; 0: none
  accountDays: u32, // least age of an account in days; 0: any
  paused: bool, // invites are paused
  raid: bool, // raid mode is on: nobody can join, and new members can rarely write
  alertJoins: u32, // joins within the window that raise an alert; 0: none
  alertMinutes: u32, // length of that window in minutes
  unused10: unused(bool),
})
export type ProtectionView = Value<typeof ProtectionView>

export const JoinSurgeView = record('JoinSurgeView', {
  joinCount: u32, // how many people joined
  minutes: u32, // within how many minutes
})
export type JoinSurgeView = Value<typeof JoinSurgeView>

export const dismissJoinSurge = syncOperation(77, { communityId: text }, nothing)
export const filters = asyncOperation(95, { communityId: text }, FiltersView)
export const joinSurge = syncOperation(144, { communityId: text }, optional(JoinSurgeView))
export const protection = asyncOperation(214, { communityId: text }, ProtectionView)
export const setFilters = asyncOperation(271, { communityId: text, filters: FiltersView }, nothing)
export const setProtection = asyncOperation(281, { communityId: text, protection: ProtectionView }, nothing)
export const setRaidMode = asyncOperation(282, { communityId: text, raid: bool }, nothing)
