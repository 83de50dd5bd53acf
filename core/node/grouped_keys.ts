/** Caches the keys of large channels, because thousands of pages need one at the same moment. */
import { decode } from '../../src/core_bridge/wire'
import { officeScope, parseScope } from '../model/kind'
import { groupedKey, type KeyBox, type SealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import type { Signal } from '../protocol/node_operations'
import { SealedSignal, signalOf } from '../protocol/signals'
import type { Rows } from './rows'

const mostCached = 100

type StoredKey = Omit<SealedKey, 'publicKey' | 'passedOn'>

export class GroupedKeys {
  readonly #cached = new Map<string, StoredKey>()
  readonly #bySignal = new WeakMap<Signal, string | null>()

  constructor(private readonly rows: Rows) {}

  /** A key with only those boxes that a device can open; undefined if there are none. */
  find(communityId: string, keyId: string, isHeld: (groupKeyId: string) => boolean): NamedKey | undefined {
    const key = this.#read(communityId, keyId)
    const boxes = key?.boxes.filter(({ holder }: KeyBox) => isHeld(holder)) ?? []
    return key && boxes.length > 0
      ? { id: keyId, key: { ...key, boxes, publicKey: new Uint8Array(), passedOn: [] } }
      : undefined
  }

  /** The id of the key with which a signal is sealed; null if that isn't one of a large channel. */
  keyOf(signal: Signal) {
    const known = this.#bySignal.get(signal)
    if (known !== undefined) return known
    const found = this.#findKeyOf(signal)
    this.#bySignal.set(signal, found)
    return found
  }

  #findKeyOf({ number, scope, content }: Signal) {
    if (!signalOf(number)?.sealed) return null
    try {
      const [keyId = ''] = decode(SealedSignal, content).keys
      return this.#read(parseScope(scope).communityId, keyId) ? keyId : null
    } catch {
      // in open channels the content isn't sealed, and a changed page may send anything
      return null
    }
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
