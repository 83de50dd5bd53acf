/** How devices sign in, and how their accounts' profiles reach the communities they are in. */
import { CoreError } from '../../src/core_bridge/native_core'
import { isSigned, randomBytes } from '../keys'
import { findProfile, hello, signIn, signInPurpose } from '../node_operations'
import { openProfile, withContent } from '../profile'
import { membership, profile } from '../rows'
import type { HomeNode } from './home_node'

export const serveSignIn = (node: HomeNode) => {
  const { accounts, rows, changes, table } = node

  table.serve(hello, (_args, connection) => {
    connection.challenge = randomBytes(32)
    return connection.challenge
  })

  table.serve(signIn, async ({ profile: signed, deviceId, signature }, connection) => {
    const { challenge } = connection
    if (!challenge) throw new CoreError('say hello first')
    connection.challenge = undefined
    const { id } = await openProfile(signed)
    const offered = withContent(signed)
    const known = accounts.find(id)
    const newer = known !== undefined && known.profile.number > offered.profile.number ? known : undefined
    const device = (newer ?? offered).profile.devices.find((candidate) => candidate.id === deviceId)
    if (!device) throw new CoreError('device not in account document')
    if (device.removedAt !== undefined) throw new CoreError('DEVICE_REMOVED: this device was removed from the account')
    if (!(await isSigned(device.signKey, signInPurpose(node.address), challenge, signature))) {
      throw new CoreError('bad login signature')
    }
    if (!newer && known?.profile.number !== offered.profile.number) {
      await changes.make(() => {
        // another device may have been quicker
        if ((accounts.find(id)?.profile.number ?? -1) >= offered.profile.number) return
        accounts.put(id, offered)
        for (const { id: communityId } of rows.stored(id, membership)) rows.put(communityId, profile, id, offered)
      })
      node.dismissRemoved(id, offered.profile)
    } else accounts.seen(id)
    connection.signedIn = { accountId: id, deviceId }
    node.present.add(connection)
    return newer
  })

  table.serve(findProfile, ({ accountId }) => accounts.find(accountId))
}
