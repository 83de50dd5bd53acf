/** How much storage messages and files take, on this device and on a community's node. */
import { asyncOperation } from '../operations'
import { bool, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const CommunityStorageView = record('CommunityStorageView', {
  usedBytes: u64, // bytes in use
  limitBytes: u64, // bytes allowed
  oldestFirst: bool, // when full, the oldest files are deleted to make room
  keepDays: u32, // days that files are kept; 0: for ever
  canEdit: bool, // the user may change these settings
})
export type CommunityStorageView = Value<typeof CommunityStorageView>

export const StorageView = record('StorageView', {
  messageBytes: u64, // size of the messages
  pictureBytes: u64, // size of the pictures in messages, at most `pictureLimitMib`
  gifBytes: u64, // size of the GIFs, at most `gifLimitMib`
  avatarBytes: u64, // size of the profile and community pictures
  fileBytes: u64, // size of the files in messages
  pictureLimitMib: u32, // limit for pictures in messages, in MiB
  gifLimitMib: u32, // limit for GIFs, in MiB
})
export type StorageView = Value<typeof StorageView>

/** Deletes this device's copies of pictures, GIFs and files. Messages stay. */
export const clearStorage = asyncOperation(45, {}, nothing)
/** Absent for conversations. */
export const communityStorage = asyncOperation(54, { communityId: text }, optional(CommunityStorageView))
export const setCacheLimits = asyncOperation(263, { pictureLimitMib: u32, gifLimitMib: u32 }, nothing)
export const setCommunityStorage = asyncOperation(268, { communityId: text, oldestFirst: bool, keepDays: u32 }, nothing)
export const storage = asyncOperation(306, {}, StorageView)
