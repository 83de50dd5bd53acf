/** Keys of earlier messages, which one of an account's devices gives to another that came later. */
import type { Value } from '../../../src/core_bridge/wire'
import { isId } from '../../model/ids'
import { activeDevices } from '../../model/profile'
import { rowOfKey, sealedKey } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import type { passKeysOn } from '../../protocol/node_operations'

const mostAtOnce = 500

export const passOn = (
  { rows, accounts, groupedKeys }: HomeNode,
  { deviceId, sealedWith, keys }: Value<typeof passKeysOn.args>,
  { accountId }: SignedIn,
) => {
  // it gets the keys before it is listed, so that its first copy has everything
  demand(isId(deviceId) && keys.length <= mostAtOnce, 'bad device key')
  const profile = accounts.find(accountId)?.profile
  const active = new Set(profile && activeDevices(profile).map(({ id }) => id))
  for (const { id, communityId, box } of keys) {
    demand(isId(id), 'bad key')
    // the keys of large channels lie with the community; what names their maker goes along
    const grouped = groupedKeys.find(communityId, id, () => true)?.key
    const rowId = rowOfKey(id, communityId, (one) => rows.read(accountId, sealedKey, one))
    const own = rows.read(accountId, sealedKey, rowId)
    const known = own ?? (grouped && { ...grouped, boxes: [] })
    // dropped, since it opens nothing any more
    if (!known) continue
    const others = known.passedOn.filter(({ holder }) => holder !== deviceId && active.has(holder))
    rows.put(accountId, sealedKey, rowId, { ...known, passedOn: [...others, { holder: deviceId, sealedWith, box }] })
  }
}
