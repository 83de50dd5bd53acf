/** The account and its devices, and moving history between them. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, record, text, u32, u64, type Value } from '../wire'
import { AccountView } from './startup'

export const DeviceView = record('DeviceView', {
  id: text, // own id of the device
  name: text, // name
  isThisDevice: bool, // the application runs on it
})
export type DeviceView = Value<typeof DeviceView>

export const BlockerView = record('BlockerView', {
  unused1: text, // not read: the reason is the shown text
  reason: text, // what keeps the account from being deleted, one line
})
export type BlockerView = Value<typeof BlockerView>

export const HistoryOfferView = record('HistoryOfferView', {
  available: bool, // the history can be sent to the new device
  messageCount: u64, // number of messages
  messageBytes: u64, // size of the messages in bytes
  fileBytes: u64, // size in bytes of the files that can go along
})
export type HistoryOfferView = Value<typeof HistoryOfferView>

export const HistoryProgressView = record('HistoryProgressView', {
  direction: text, // "send" or "receive"; empty: no transfer
  state: text, // "waiting", "running", "done", "cancelled" or "failed"
  done: u32, // items copied so far
  total: u32, // items in all; 0: unknown
  deviceName: text, // the other device's name; may be empty
  error: text, // error text of a failed transfer
})
export type HistoryProgressView = Value<typeof HistoryProgressView>

export const accountInfo = asyncOperation(2, {}, AccountView)
export const approveDevice = asyncOperation(9, { withHistory: bool, withFiles: bool, deviceName: text }, nothing)
export const cancelHistory = asyncOperation(35, {}, nothing)
export const cancelLink = asyncOperation(36, {}, nothing)
export const deleteAccount = asyncOperation(65, { dataDirectory: text }, nothing)
export const deleteAccountBlockers = asyncOperation(66, {}, list(BlockerView))
export const devices = asyncOperation(71, {}, list(DeviceView))
export const dismissHistoryBanner = syncOperation(76, {}, nothing)
export const historyOffer = asyncOperation(136, {}, HistoryOfferView)
export const historyProgress = syncOperation(137, {}, HistoryProgressView)
export const parseWords = syncOperation(193, { scannedText: text }, list(text), { fails: true })
export const readdDevice = asyncOperation(220, { recoveryWords: text }, list(text))
export const removeDevice = asyncOperation(226, { deviceId: text }, list(text))
export const setDisplayName = asyncOperation(269, { name: text }, list(text))
export const webLoginApprove = asyncOperation(408, { siteAddress: text, basePath: text, signInCode: text }, nothing)
