/** The account's devices: linking a new one, copying the message history to it, removing one. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, record, text, u32, u64, type Value } from '../wire'
import { RestoreView } from './account'

export const DeviceView = record('DeviceView', {
  id: text,
  name: text,
  isThisDevice: bool, // the application runs on it
  addedAt: u64, // when it was added to the account, milliseconds since 1970
})
export type DeviceView = Value<typeof DeviceView>

export const HistoryOfferView = record('HistoryOfferView', {
  available: bool, // the history can be sent to the new device
  messageCount: u64,
  messageBytes: u64, // size of the messages in bytes
  fileBytes: u64, // size in bytes of the files that can be sent too
})
export type HistoryOfferView = Value<typeof HistoryOfferView>

export const HistoryProgressView = record('HistoryProgressView', {
  direction: oneOf('', 'send', 'receive'), // empty: no transfer
  state: oneOf('waiting', 'running', 'done', 'cancelled', 'failed'),
  done: u32, // items copied so far
  total: u32, // items in all; 0: unknown
  deviceName: text, // the other device's name; may be empty
  error: text, // error text of a failed transfer
})
export type HistoryProgressView = Value<typeof HistoryProgressView>

export const LinkView = record('LinkView', {
  code: text, // pairing code to type on the new device
  qr: text, // content of the QR code
})
export type LinkView = Value<typeof LinkView>

export const approveDevice = asyncOperation(9, { withHistory: bool, withFiles: bool, deviceName: text }, nothing)
export const cancelHistory = asyncOperation(35, {}, nothing)
export const cancelLink = asyncOperation(36, {}, nothing)
export const devices = asyncOperation(71, {}, list(DeviceView))
export const dismissHistoryBanner = syncOperation(76, {}, nothing)
export const historyOffer = asyncOperation(136, {}, HistoryOfferView)
export const historyProgress = syncOperation(137, {}, HistoryProgressView)
export const linkAccount = asyncOperation(152, { dataDirectory: text, serverAddress: text, code: text }, RestoreView)
/** Brings this device back into the account that has removed it. Returns warnings. */
export const readdDevice = asyncOperation(220, { recoveryWords: text }, list(text))
/** Returns warnings. */
export const removeDevice = asyncOperation(226, { deviceId: text }, list(text))
export const startLink = asyncOperation(303, {}, LinkView)
/** Waits for a new device to use the pairing code, but only for a while. Returns whether one has. */
export const waitLink = asyncOperation(407, {}, bool)
/** `basePath` is the path of the site's pages that the user signs in to. */
export const webLoginApprove = asyncOperation(408, { siteAddress: text, basePath: text, signInCode: text }, nothing)
