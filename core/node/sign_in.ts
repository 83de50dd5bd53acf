/** How devices sign in, and how their accounts' profiles reach the communities they are in. */
import { CoreError } from '../../src/core_bridge/native_core'
import { deletedAccount, deletedScope } from '../model/deletion'
import { isSigned, randomBytes, sameBytes } from '../model/keys'
import { type KnownProfile, openProfile, withContent } from '../model/profile'
import { botAccount } from '../model/rows'
import { dayMs } from '../model/times'
import { accountDeleted, findDeletion } from '../protocol/deletion_operations'
import { deviceRemoved, findProfile, hello, protocolVersion, signIn, signInPurpose } from '../protocol/node_operations'
import type { HomeNode } from './home_node'

/** From one address: a school's worth. */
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
    const { id } = await openProfile(signed)
    const offered = withContent(signed)
    const known = accounts.find(id)
    const isNews = !known || known.profile.number < offered.profile.number
    const deviceIn = ({ profile: { devices } }: KnownProfile) => {
      const device = devices.find((candidate) => candidate.id === deviceId)
      if (!device) throw new CoreError('device not in account document')
      return device
    }
    // of accounts that nobody signs in to nothing is kept
    const { signKey } = deviceIn(isNews ? offered : known)
    if (!(await isSigned(signKey, signInPurpose(node.address), challenge, signature))) {
      throw new CoreError('bad login signature')
    }
    if (rows.read(deletedScope, deletedAccount, id)) throw new CoreError(accountDeleted)
    if (rows.read(id, botAccount, '')?.isRevoked) throw new CoreError("this bot's credential was revoked")
    if (!known) rates.demand(`${connection.from} new accounts`, accountsADay, dayMs, tooManyAccounts)
    if (isNews) await changes.make(() => node.profiles.take(id, offered))
    // another device may have been quicker, or have removed this one while its signature was checked
    const newest = accounts.find(id) ?? offered
    if (deviceIn(newest).removedAt !== undefined) throw new CoreError(deviceRemoved)
    // a removed device is cut off by its name: on a connection nobody becomes somebody else
    const before = connection.signedIn
    if (before && (before.accountId !== id || before.deviceId !== deviceId)) throw new CoreError('bad login signature')
    connection.signedIn = { from: connection.from, accountId: id, deviceId }
    node.present.add(connection)
    return sameBytes(newest.content, signed.content) ? undefined : newest
  })

  table.serve(findProfile, ({ accountId }) => accounts.find(accountId))
  table.serve(findDeletion, ({ accountId }) => rows.read(deletedScope, deletedAccount, accountId)?.signature)
}
