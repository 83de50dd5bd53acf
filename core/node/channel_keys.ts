/** Which key the readers of a channel write under. The node holds it only as it was sealed to each of their devices. */
import { createHash } from 'node:crypto'
import { idFromBytes, isId } from '../ids'
import type { NewKey } from '../node_operations'
import { type Community, type ReadingDevice, readersText } from '../rights'
import { type KeyBox, presentKey, sealedKey } from '../rows'
import type { SignedIn } from './connection'
import { officeScope } from './people'
import type { Rows } from './rows'
import { demand } from './rules'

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
    const { signature, sealedWith, boxes } = offered
    const byPerson = new Map<string, KeyBox[]>()
    for (const [i, { userId, device }] of readers.entries()) {
      const box = boxes[i]
      if (box?.deviceId !== device.id) return known
      byPerson.set(userId, [...(byPerson.get(userId) ?? []), box])
    }
    // a key that somebody holds already is never overwritten
    const isNew = [...byPerson.keys()].every((userId) => !this.rows.find(userId, sealedKey, offered.id))
    demand(isNew && isId(offered.id), 'bad key')
    const maker = { makerId: who.accountId, makerDevice: who.deviceId }
    const made = { communityId: community.id, readers: id, number: this.rows.latest, ...maker }
    for (const [userId, own] of byPerson) {
      this.rows.put(userId, sealedKey, offered.id, { ...made, signature, sealedWith, boxes: own })
    }
    this.rows.put(office, presentKey, id, { keyId: offered.id })
    return offered.id
  }
}
