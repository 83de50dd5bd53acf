/** The account: making it, opening it with its recovery words, and deleting it. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, record, text, unused, type Value } from '../wire'

export const BlockerView = record('BlockerView', {
  unused1: unused(text), // not read: the reason is the shown text
  reason: text, // what keeps the account from being deleted, one line
})
export type BlockerView = Value<typeof BlockerView>

/** Where this device keeps its key; a file is less safe. */
export const KeyStorage = oneOf('keychain', 'file')

export const AccountView = record('AccountView', {
  id: text, // the account's id
  name: text, // display name; when empty the id is shown
  serverAddress: text, // address of the home server
  keyStorage: KeyStorage,
  wordsShown: bool, // the recovery words were shown already and are not fetched after opening
})
export type AccountView = Value<typeof AccountView>

export const RestoreView = record('RestoreView', {
  account: AccountView, // the opened account
  warnings: list(text), // warnings for the notice; empty: plain success notice
})
export type RestoreView = Value<typeof RestoreView>

export const accountInfo = asyncOperation(2, {}, AccountView)
export const confirmRecoveryWords = asyncOperation(55, {}, nothing)
/** Answers the addresses of nodes that didn't take part: what they have of the account stays there. */
export const deleteAccount = asyncOperation(65, { dataDirectory: text }, list(text))
export const deleteAccountBlockers = asyncOperation(66, {}, list(BlockerView))
export const hasAccount = syncOperation(133, { dataDirectory: text }, bool)
export const parseWords = syncOperation(193, { scannedText: text }, list(text), { fails: true })
export const recoveryWords = asyncOperation(222, {}, list(text))
/** The present home server of the words' account where that is another one, else empty. */
export const findHome = asyncOperation(430, { serverAddress: text, recoveryWords: text }, text)
/** Takes the words of the open account once more, when the home server has lost what opens them. Empty: the person gives none. */
export const giveWords = asyncOperation(431, { recoveryWords: text }, nothing)
/** The open account comes to live at the named server, and its other devices follow. */
export const moveAccount = asyncOperation(432, { serverAddress: text }, nothing)
/** The account lives at the named home server from then on. */
export const restoreAccount = asyncOperation(
  237,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
export const startAccount = asyncOperation(300, { dataDirectory: text, serverAddress: text, name: text }, AccountView)
export const unlockAccount = asyncOperation(
  369,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
