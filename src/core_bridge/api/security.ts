/** The PIN or passphrase that locks the application, and the safety codes that verify people. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, nothing, oneOf, record, text, type Value } from '../wire'

/** Whether the user has compared safety codes with a person. `changed`: that person's keys are others since. */
export const Verification = oneOf('no', 'verified', 'changed')
export type Verification = Value<typeof Verification>

export const VerifyView = record('VerifyView', {
  name: text, // the person's name
  ownAddress: text, // the user's own address
  address: text, // the person's address
  safetyCode: text, // safety code in groups separated by single spaces
  qr: text, // content of the QR code that the person scans
  verification: Verification,
})
export type VerifyView = Value<typeof VerifyView>

/** Fails if the PIN or passphrase is wrong. */
export const checkPin = asyncOperation(41, { secret: text }, nothing)
export const hasPin = asyncOperation(134, {}, bool)
export const usesPassphrase = asyncOperation(204, {}, bool)
export const resetPin = asyncOperation(235, { recoveryWords: text, secret: text, isPassphrase: bool }, nothing)
export const setPin = asyncOperation(279, { secret: text, isPassphrase: bool }, nothing)
export const setVerified = asyncOperation(293, { userId: text, verified: bool }, nothing)
export const verifyCompare = syncOperation(370, { scannedText: text, safetyCode: text }, bool)
export const verifyInfo = asyncOperation(371, { userId: text }, VerifyView)
