/** Caches the keys of large channels, because thousands of pages need one at the same moment. */
import { officeScope } from '../model/kind'
import { groupedKey, type KeyBox, type SealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import type { Rows } from './rows'

const mostCached = 100

type StoredKey = Omit<SealedKey, 'publicKey' | 'passedOn'>

export class GroupedKeys {
  readonly #cached = new Map<string, StoredKey>()

  constructor(private readonly rows: Rows) {}

  /** A key with only those boxes that a device can open; undefined if there are none. */
  find(communityId: string, keyId: string, isHeld: (groupKeyId: string) => boolean): NamedKey | undefined {
    const key = this.#read(communityId, keyId)
    const boxes = key?.boxes.filter(({ holder }: KeyBox) => isHeld(holder)) ?? []
    return key && boxes.length > 0
      ? { id: keyId, key: { ...key, boxes, publicKey: new Uint8Array(), passedOn: [] } }
      : undefined
  }

  #read(communityId: string, keyId: string) {
    // includes the community, because a key elsewhere may have the same id
    const name = `${communityId} ${keyId}`
    const cached = this.#cached.get(name)
    if (cached) return cached
    const found = this.rows.read(officeScope(communityId), groupedKey, keyId)
    if (found) this.#cached.set(name, found)
    const [oldest = ''] = this.#cached.keys()
    if (this.#cached.size > mostCached) this.#cached.delete(oldest)
    return found
  }
}
