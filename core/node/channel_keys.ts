/** Which key the readers of a channel write under. The node holds it only as it was sealed to each of their devices. */
import { createHash } from 'node:crypto'
import { idFromBytes } from '../ids'
import type { NewKey } from '../node_operations'
import { type Community, type ReadingDevice, readersText } from '../rights'
import { type KeyBox, presentKey, sealedKey } from '../rows'
import type { SignedIn } from './connection'
import { officeScope } from './people'
import type { Rows } from './rows'

const ids = new WeakMap<readonly ReadingDevice[], string>()

const readersId = (readers: readonly ReadingDevice[]) => {
  const known = ids.get(readers)
  if (known !== undefined) return known
  const id = idFromBytes(createHash('sha256').update(readersText(readers)).digest())
  ids.set(readers, id)
  return id
}

export class ChannelKeys {
  constructor(private readonly rows: Rows) {}

  /** The key of those who may read a channel now. The first one made for them is kept, unless it is replaced by name. */
  present(community: Community, channelId: string, offered: NewKey | undefined, who: SignedIn) {
    const readers = community.readers(channelId)
    const id = readersId(readers)
    const office = officeScope(community.id)
    const known = this.rows.read(office, presentKey, id)?.keyId
    if (!offered || offered.readers !== id || offered.replaces !== (known ?? '')) return known
    const { signature, sealedWith } = offered
    const boxes = new Map(offered.boxes.map((box) => [box.deviceId, box]))
    const byPerson = new Map<string, KeyBox[]>()
    for (const { userId, device } of readers) {
      const box = boxes.get(device.id)
      if (!box) return known
      byPerson.set(userId, [...(byPerson.get(userId) ?? []), box])
    }
    const maker = { makerId: who.accountId, makerDevice: who.deviceId }
    const made = { communityId: community.id, readers: id, number: this.rows.latest, ...maker }
    for (const [userId, own] of byPerson) {
      this.rows.put(userId, sealedKey, offered.id, { ...made, signature, sealedWith, boxes: own })
    }
    this.rows.put(office, presentKey, id, { keyId: offered.id })
    return offered.id
  }
}
