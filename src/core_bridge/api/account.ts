/** The account: creating it, opening it with its recovery words, and deleting it. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, record, text, unused, type Value } from '../wire'

export const BlockerView = record('BlockerView', {
  unused1: unused(text),
  reason: text, // what keeps the account from being deleted, one line
})
export type BlockerView = Value<typeof BlockerView>

/** Where this device stores its key. A file is less safe. */
export const KeyStorage = oneOf('keychain', 'file')

export const AccountView = record('AccountView', {
  id: text,
  name: text, // display name; when empty the id is shown
  serverAddress: text, // address of the home server
  keyStorage: KeyStorage,
  wordsShown: bool, // the user has seen the recovery words: the application doesn't show them again by itself
})
export type AccountView = Value<typeof AccountView>

export const RestoreView = record('RestoreView', {
  account: AccountView, // the opened account
  warnings: list(text), // warnings for the notice; empty: plain success notice
})
export type RestoreView = Value<typeof RestoreView>

export const accountInfo = asyncOperation(2, {}, AccountView)
export const confirmRecoveryWords = asyncOperation(55, {}, nothing)
/** Returns the addresses of nodes that were asked to delete the account but didn't: they still have its data. */
export const deleteAccount = asyncOperation(65, { dataDirectory: text }, list(text))
export const deleteAccountBlockers = asyncOperation(66, {}, list(BlockerView))
export const hasAccount = syncOperation(133, { dataDirectory: text }, bool)
/** Returns the home server's address and the pairing code that a scanned QR code contains. */
export const parseWords = syncOperation(193, { scannedText: text }, list(text), { canFail: true })
export const recoveryWords = asyncOperation(222, {}, list(text))
/** Returns the address of the home server of the account with these words; empty if that is `serverAddress` itself. */
export const findHome = asyncOperation(430, { serverAddress: text, recoveryWords: text }, text)
/**
 * Enters the recovery words again, after the home server has lost the secret that opens the stored ones. If the user declines,
 * `recoveryWords` is empty.
 */
export const giveWords = asyncOperation(431, { recoveryWords: text }, nothing)
/** Makes another server the home of the open account. Its other devices follow. */
export const moveAccount = asyncOperation(432, { serverAddress: text }, nothing)
/** Opens the account on this device, and makes `serverAddress` its home server. */
export const restoreAccount = asyncOperation(
  237,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
export const startAccount = asyncOperation(300, { dataDirectory: text, serverAddress: text, name: text }, AccountView)
/** Opens the account that is stored on this device, after the device has lost its key. */
export const unlockAccount = asyncOperation(
  369,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
