/** Checking people, protecting a community, the away channel, storage and export. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'
import { CommunityView } from './communities'

export const VerifyView = record('VerifyView', {
  name: text, // the person's name
  ownAddress: text, // the user's own address
  address: text, // the person's address
  safetyCode: text, // safety code in groups separated by single spaces
  qr: text, // content of the QR code that the person scans
  verification: text, // "verified", "changed" or another word for not verified
})
export type VerifyView = Value<typeof VerifyView>

export const FiltersView = record('FiltersView', {
  words: list(text), // filtered words and phrases
  hide: bool, // filtered messages are sent but hidden; false: not sent
  links: text, // who may post links: "all", "members" or "none"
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
  raid: bool, // raid mode is on
  alertJoins: u32, // joins within the window that raise an alert; 0: none
  alertMinutes: u32, // length of that window in minutes
  unused10: bool, // not read; saved back unchanged
})
export type ProtectionView = Value<typeof ProtectionView>

export const JoinSurgeView = record('JoinSurgeView', {
  joinCount: u32, // how many people joined
  minutes: u32, // within how many minutes
})
export type JoinSurgeView = Value<typeof JoinSurgeView>

export const AfkSettingsView = record('AfkSettingsView', {
  afkChannel: text, // id of the away voice channel; empty: none yet
  idleMinutes: u32, // idle minutes before a member is moved there
  minuteChoices: list(u32), // minutes to offer
  canEdit: bool, // the user may change these settings
})
export type AfkSettingsView = Value<typeof AfkSettingsView>

export const StorageView = record('StorageView', {
  messageBytes: u64, // size of the messages
  pictureBytes: u64, // size of the pictures in messages, limited
  gifBytes: u64, // size of the GIFs, limited
  avatarBytes: u64, // size of the profile and community pictures
  fileBytes: u64, // size of the files in messages
  pictureLimitMib: u32, // limit for pictures in messages, in MiB
  gifLimitMib: u32, // limit for GIFs, in MiB
})
export type StorageView = Value<typeof StorageView>

export const ExportProgress = record('ExportProgress', {
  done: u32, // items written so far
  total: u32, // items in all; 0: unknown
  stage: text, // "files", "writing" or another word for preparing
})
export type ExportProgress = Value<typeof ExportProgress>

export const afkSettings = asyncOperation(6, { communityId: text }, AfkSettingsView)
export const checkPin = asyncOperation(41, { secret: text }, nothing)
export const clearStorage = asyncOperation(45, {}, nothing)
export const communities = asyncOperation(49, {}, list(CommunityView))
export const dismissJoinSurge = syncOperation(77, { communityId: text }, nothing)
export const exportData = asyncOperation(91, { filePath: text }, u32)
export const exportProgress = syncOperation(92, {}, ExportProgress)
export const filters = asyncOperation(95, { communityId: text }, FiltersView)
export const hasPin = asyncOperation(134, {}, bool)
export const joinSurge = syncOperation(144, { communityId: text }, optional(JoinSurgeView))
export const protection = asyncOperation(214, { communityId: text }, ProtectionView)
export const setAfk = asyncOperation(256, { communityId: text, channelId: text, idleMinutes: u32 }, nothing)
export const setCacheLimits = asyncOperation(263, { pictureLimitMib: u32, gifLimitMib: u32 }, nothing)
export const setFilters = asyncOperation(271, { communityId: text, filters: FiltersView }, nothing)
export const setProtection = asyncOperation(281, { communityId: text, protection: ProtectionView }, nothing)
export const setRaidMode = asyncOperation(282, { communityId: text, raid: bool }, nothing)
export const setVerified = asyncOperation(293, { userId: text, verified: bool }, nothing)
export const storage = asyncOperation(306, {}, StorageView)
export const usesPassphrase = asyncOperation(204, {}, bool)
export const verifyCompare = syncOperation(370, { scannedText: text, safetyCode: text }, bool)
export const verifyInfo = asyncOperation(371, { userId: text }, VerifyView)
