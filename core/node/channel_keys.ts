/** Which key the readers of a channel write under. The node holds it only as it was sealed to each of their devices. */

import { createHash } from 'node:crypto'
import { type Community, type ReadingDevice, readersText } from '../model/community'
import { idFromBytes, isId } from '../model/ids'
import { officeScope } from '../model/kind'
import { type KeyBox, membership, presentKey, sealedKey } from '../model/rows'
import type { NewKey } from '../protocol/node_operations'
import type { SignedIn } from './connection'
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
  /** The keys that all of some readers were found to have. */
  readonly #held = new WeakMap<readonly ReadingDevice[], string>()

  constructor(private readonly rows: Rows) {}

  /** The key of those who may read a channel now. The first one made for them is kept, unless it is replaced by name. */
  present(community: Community, channelId: string, offered: NewKey | undefined, who: SignedIn) {
    const readers = community.readers(channelId)
    const id = readersId(readers)
    const office = officeScope(community.id)
    const latest = this.rows.read(office, presentKey, id)?.keyId
    const known = latest !== undefined && this.#isHeld(latest, community, readers) ? latest : undefined
    if (!offered || offered.readers !== id || (known !== undefined && offered.replaces !== known)) return known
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

  /**
   * Somebody who joined again after the community had moved here was never given the keys from before. Those who have
   * still to come after it bring theirs along.
   */
  #isHeld(keyId: string, { id }: Community, readers: readonly ReadingDevice[]) {
    if (this.#held.get(readers) === keyId) return true
    const { rows } = this
    const isHeld = readers.every(
      ({ userId }) => rows.find(userId, sealedKey, keyId) || !rows.read(userId, membership, id),
    )
    if (isHeld) this.#held.set(readers, keyId)
    return isHeld
  }
}
