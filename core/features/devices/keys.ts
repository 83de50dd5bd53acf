/** Gives every key of messages that this device can open to another one of the account. */

import type { Device } from '../../model/profile'
import type { Connections } from '../../page/connections'
import type { NodeCopy } from '../../page/node_copy'
import { passKeysOn } from '../../protocol/node_operations'

const keysAtOnce = 500

/** Before the other one's first copy: messages that it can't open then aren't told again. */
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
