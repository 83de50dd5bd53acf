/** Gives every key of messages that this device can open to a device of the account. */

import type { Device } from '../model/profile'
import { passKeysOn } from '../protocol/node_operations'
import type { Connections } from './connections'
import type { NodeCopy } from './node_copy'

const keysAtOnce = 500

/** Before the device's first copy: messages that it can't open then aren't told again. */
export const giveKeys = async (
  { address, communities, sealing }: NodeCopy,
  connections: Connections,
  { id: deviceId, sealKey }: Pick<Device, 'id' | 'sealKey'>,
) => {
  const { sealedWith, keys } = await sealing.passOn(sealKey, (id) => communities.get(id))
  for (let at = 0; at < keys.length; at += keysAtOnce) {
    const some = keys.slice(at, at + keysAtOnce)
    await connections.ask(address, passKeysOn, { deviceId, sealedWith, keys: some })
  }
}
