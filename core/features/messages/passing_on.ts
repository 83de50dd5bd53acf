/** Stores keys of earlier messages, which one device of an account passes on to a newer one. */
import type { Value } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import { activeDevices } from '../../model/profile'
import { rowOfKey, sealedKey } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import type { passKeysOn } from '../../protocol/node_operations'

const mostAtOnce = 500
const anyDevice = () => true

/** Each key comes in a box for the device `deviceId`, which needs the public key `sealedWith` to open it. */
export const passOn = (
  { rows, accounts, groupedKeys }: HomeNode,
  { deviceId, sealedWith, keys }: Value<typeof passKeysOn.args>,
  { accountId }: SignedIn,
) => {
  // the new device needn't be in the profile yet: it gets the keys first, so that its first copy has all messages
  demand(isId(deviceId) && keys.length <= mostAtOnce, 'bad device key')
  const profile = accounts.find(accountId)?.profile
  const active = new Set(profile && activeDevices(profile).map(({ id }) => id))
  for (const { id, communityId, box } of keys) {
    demand(isId(id), 'bad key')
    // keys of large channels are stored with the community: copy the key from there, without the boxes for other devices
    const grouped = groupedKeys.find(communityId, id, anyDevice)?.key
    const find = (rowId: string) => rows.read(accountId, sealedKey, rowId)
    const rowId = rowOfKey(id, communityId, find)
    const key = find(rowId) ?? (grouped && { ...grouped, boxes: [] })
    // the node has deleted this key, because no message needs it any more
    if (!key) continue
    const others = key.passedOn.filter(({ holder }) => holder !== deviceId && active.has(holder))
    rows.put(accountId, sealedKey, rowId, { ...key, passedOn: [...others, { holder: deviceId, sealedWith, box }] })
  }
}
