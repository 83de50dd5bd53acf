/** Gives another device of the account the message keys that this device can open. */

import type { Device } from '../model/profile'
import { passKeysOn } from '../protocol/node_operations'
import type { Connections } from './connections'
import type { NodeCopy } from './node_copy'

const keysAtOnce = 500

/**
 * Call this before the device's first copy: the node leaves out messages that the device can't open, and doesn't send them
 * later. Returns how many keys the device got.
 */
export const giveKeys = async (
  { address, communities, sealing }: NodeCopy,
  connections: Connections,
  device: Pick<Device, 'id' | 'sealKey'>,
  which: 'all' | 'missing' = 'all',
) => {
  const { sealedWith, keys } = await sealing.passOn(device, (id) => communities.get(id), which)
  for (let at = 0; at < keys.length; at += keysAtOnce) {
    const some = keys.slice(at, at + keysAtOnce)
    await connections.ask(address, passKeysOn, { deviceId: device.id, sealedWith, keys: some })
  }
  return keys.length
}
