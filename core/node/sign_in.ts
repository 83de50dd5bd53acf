/** Signs devices in, and stores the newest profiles of their accounts. */
import { CoreError } from '../../src/core_bridge/native_core'
import { deletedAccount, deletedScope } from '../model/deletion'
import { isSigned, randomBytes, sameBytes } from '../model/keys'
import { type KnownProfile, openProfile } from '../model/profile'
import { botAccount } from '../model/rows'
import { dayMs } from '../model/times'
import { accountDeleted, findDeletion } from '../protocol/deletion_operations'
import { deviceRemoved, findProfile, hello, protocolVersion, signIn, signInPurpose } from '../protocol/node_operations'
import type { HomeNode } from './home_node'

/** From one address: enough for a school. */
const accountsADay = 500
const tooManyAccounts = 'too many new accounts from your network today; try again tomorrow'

export const serveSignIn = (node: HomeNode) => {
  const { accounts, rows, changes, table, rates } = node

  table.serve(hello, (_args, connection) => {
    connection.challenge = randomBytes(32)
    return { challenge: connection.challenge, version: protocolVersion }
  })

  table.serve(signIn, async ({ profile: signed, deviceId, signature }, connection) => {
    const { challenge } = connection
    if (!challenge) throw new CoreError('say hello first')
    connection.challenge = undefined
    const { id, profile } = await openProfile(signed)
    const offered: KnownProfile = { ...signed, profile }
    const stored = accounts.find(id)
    const isNewer = !stored || stored.profile.number < offered.profile.number
    const deviceIn = ({ profile: { devices } }: KnownProfile) => {
      const device = devices.find((candidate) => candidate.id === deviceId)
      if (!device) throw new CoreError('device not in account document')
      return device
    }
    // store nothing before the signature is checked: anybody can send somebody else's profile
    const { signKey } = deviceIn(isNewer ? offered : stored)
    if (!(await isSigned(signKey, signInPurpose(node.address), challenge, signature))) {
      throw new CoreError('bad login signature')
    }
    if (rows.read(deletedScope, deletedAccount, id)) throw new CoreError(accountDeleted)
    if (rows.read(id, botAccount, '')?.isRevoked) throw new CoreError("this bot's credential was revoked")
    if (!stored) rates.demand(`${connection.from} new accounts`, accountsADay, dayMs, tooManyAccounts)
    if (isNewer) await changes.make(() => node.profiles.storeNewer(id, offered))
    // race: while the signature was checked, another device may have stored a newer profile, or removed this device
    const newest = accounts.find(id) ?? offered
    if (deviceIn(newest).removedAt !== undefined) throw new CoreError(deviceRemoved)
    // A connection never changes its account or device. If it could, a removed device would change its name and stay connected.
    const before = connection.signedIn
    if (before && (before.accountId !== id || before.deviceId !== deviceId)) throw new CoreError('bad login signature')
    connection.signedIn = { from: connection.from, accountId: id, deviceId }
    node.signedIn.add(connection)
    // the page takes over the newest profile if it doesn't have it
    return sameBytes(newest.content, signed.content) ? undefined : newest
  })

  table.serve(findProfile, ({ accountId }) => accounts.find(accountId))
  table.serve(findDeletion, ({ accountId }) => rows.read(deletedScope, deletedAccount, accountId)?.signature)
}
