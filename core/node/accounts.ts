/** The accounts that a node knows, and how their devices sign in. */
import { CoreError } from '../../src/core_bridge/native_core'
import type { OperationTable } from '../../src/core_bridge/serve'
import { decode, encode } from '../../src/core_bridge/wire'
import { isSigned, randomBytes } from '../keys'
import { findProfile, hello, signIn, signInPurpose } from '../node_operations'
import { openProfile, SignedProfile } from '../profile'
import type { Connection } from './connection'
import type { NodeDatabase } from './database'

export const accountOperations = (database: NodeDatabase, address: string, table: OperationTable<Connection>) => {
  const find = database.prepare<[string], { profile: Buffer; number: number }>(
    'SELECT profile, number FROM accounts WHERE id = ?',
  )
  const put = database.prepare(
    `INSERT INTO accounts (id, profile, number, seen) VALUES (@id, @profile, @number, @seen)
     ON CONFLICT DO UPDATE SET profile = excluded.profile, number = excluded.number, seen = excluded.seen`,
  )
  const seen = database.prepare('UPDATE accounts SET seen = ? WHERE id = ?')

  table.serve(hello, (_args, connection) => {
    connection.challenge = randomBytes(32)
    return connection.challenge
  })

  table.serve(signIn, async ({ profile: signed, deviceId, signature }, connection) => {
    const { challenge } = connection
    if (!challenge) throw new CoreError('say hello first')
    connection.challenge = undefined
    const { id, profile: offered } = await openProfile(signed)
    const known = find.get(id)
    const newer = known !== undefined && known.number > offered.number
    const stored = newer ? decode(SignedProfile, known.profile) : undefined
    const profile = stored ? (await openProfile(stored)).profile : offered
    const device = profile.devices.find((candidate) => candidate.id === deviceId)
    if (!device) throw new CoreError('device not in account document')
    if (device.removedAt !== undefined) throw new CoreError('DEVICE_REMOVED: this device was removed from the account')
    if (!(await isSigned(device.signKey, signInPurpose(address), challenge, signature))) {
      throw new CoreError('bad login signature')
    }
    if (newer) seen.run(Date.now(), id)
    else put.run({ id, profile: encode(SignedProfile, signed), number: profile.number, seen: Date.now() })
    connection.signedIn = { accountId: id, deviceId }
    return stored
  })

  table.serve(findProfile, ({ accountId }) => {
    const known = find.get(accountId)
    return known && decode(SignedProfile, known.profile)
  })
}
