/** The lock of the application, and checking who somebody really is. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, nothing, record, text, type Value } from '../wire'

export const VerifyView = record('VerifyView', {
  name: text, // the person's name
  ownAddress: text, // the user's own address
  address: text, // the person's address
  safetyCode: text, // safety code in groups separated by single spaces
  qr: text, // content of the QR code that the person scans
  verification: text, // "verified", "changed" or another word for not verified
})
export type VerifyView = Value<typeof VerifyView>

export const checkPin = asyncOperation(41, { secret: text }, nothing)
export const dismissNodeKeyWarning = asyncOperation(78, { userId: text }, nothing)
export const hasPin = asyncOperation(134, {}, bool)
export const usesPassphrase = asyncOperation(204, {}, bool)
export const resetPin = asyncOperation(235, { recoveryWords: text, secret: text, isPassphrase: bool }, nothing)
export const setPin = asyncOperation(279, { secret: text, isPassphrase: bool }, nothing)
export const setVerified = asyncOperation(293, { userId: text, verified: bool }, nothing)
export const verifyCompare = syncOperation(370, { scannedText: text, safetyCode: text }, bool)
export const verifyInfo = asyncOperation(371, { userId: text }, VerifyView)
