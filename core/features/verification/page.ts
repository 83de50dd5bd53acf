/**
 * Serves the comparison of safety codes. Both people see the same digits, which are made from the keys of both accounts. A new
 * device doesn't change them, since the account's key signs the list of devices.
 */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { digest, isSigned, joined } from '../../model/keys'
import type { Session } from '../../page/session'
import { acquaintance, addressOf, nameOfPerson } from '../people/finding'
import { verifiedMark } from './model'

const markPurpose = 'velwyn verified'
const digits = 60

interface KeyOwner {
  readonly id: string
  readonly accountKey: Uint8Array
}

/** The safety code, the same for both people, in groups of five digits. */
const safetyCodeOf = async (...people: readonly [KeyOwner, KeyOwner]) => {
  const keys = people.toSorted((a, b) => (a.id < b.id ? -1 : 1)).map(({ accountKey }) => accountKey)
  const hash = await digest(joined(new TextEncoder().encode('velwyn safety code\n'), ...keys))
  const number = hash.reduce((sum, byte) => sum * 256n + BigInt(byte), 0n) % 10n ** BigInt(digits)
  return String(number)
    .padStart(digits, '0')
    .replace(/.{5}(?!$)/g, '$& ')
}

const qrOf = (safetyCode: string) => `velwyn://safety?code=${safetyCode.replaceAll(' ', '')}`

/** Whether this account has verified another one, and with the key that it has now. */
export const verificationOf = async (
  { home, account }: Session,
  userId: string,
  accountKey: Uint8Array,
): Promise<core.Verification> => {
  const mark = home.copy.accountRows.get(verifiedMark, userId)
  // the profile also lists removed devices, so what they have verified still counts
  const device = account.ownProfile.devices.find(({ id }) => id === mark?.device)
  if (!mark || !device) return 'no'
  return (await isSigned(device.signKey, markPurpose, accountKey, mark.signature)) ? 'verified' : 'changed'
}

/** Has the screen ask for a mark again if another device of the account has changed it. */
export const listenForMarks = (session: Session) =>
  session.onChanged(verifiedMark, () => session.events.emit('profile'))

export const serveVerification = (table: OperationTable<Session>) => {
  table.serve(core.verifyInfo, async ({ userId }, session) => {
    const person = acquaintance(session, userId)
    const { profile } = person.known
    const own = session.account.ownProfile
    const safetyCode = await safetyCodeOf({ id: session.me, ...own }, { id: userId, ...profile })
    return {
      name: nameOfPerson(person),
      ownAddress: addressOf(session.me, own),
      address: addressOf(userId, profile),
      safetyCode,
      qr: qrOf(safetyCode),
      verification: await verificationOf(session, userId, profile.accountKey),
    }
  })

  table.serve(core.verifyCompare, ({ scannedText, safetyCode }) => scannedText.trim() === qrOf(safetyCode))

  table.serve(core.setVerified, async ({ userId, verified }, session) => {
    const { signer, deviceId } = session.account.device
    const { accountKey } = acquaintance(session, userId).known.profile
    const mark = verified ? { device: deviceId, signature: await signer.sign(markPurpose, accountKey) } : undefined
    await session.decide(verifiedMark, userId, mark)
  })
}
