/** Access to the device's store, which the host keeps encrypted. */
import type { RemoteOperation } from '../../src/core_bridge/link'
import { decode, encode, type Lasting } from '../../src/core_bridge/wire'
import {
  type KeyRange,
  type StoredChange,
  storeErase,
  storeKeyPlace,
  storeLockCopy,
  storeMeasure,
  storeRange,
  storeRead,
  storeUnlock,
  storeWrite,
} from '../../src/platform/host_operations'
import type { Bytes } from '../model/keys'

export type CallHost = <A, R>(operation: RemoteOperation<A, R>, args: A) => Promise<R>

/** Changes for `Store.write`: one writes a value, the other deletes it. */
export const put = <T>(key: string, codec: Lasting<T>, value: T): StoredChange => ({ key, value: encode(codec, value) })
export const remove = (key: string): StoredChange => ({ key })

/** All keys that begin with a text. */
export const under = (prefix: string): KeyRange => ({ from: prefix, to: `${prefix}\uffff` })

export class Store {
  #ended = false

  constructor(private readonly ask: CallHost) {}

  /** After `end`, calls never resolve, because nothing is left that could use an answer. */
  readonly host: CallHost = (operation, args) => (this.#ended ? new Promise(() => {}) : this.ask(operation, args))

  /** From now on nothing is read or written, even by code that still runs. */
  end() {
    this.#ended = true
  }

  async read<T>(key: string, codec: Lasting<T>): Promise<T | undefined> {
    const [found] = await this.host(storeRead, { keys: [key] })
    return found && decode(codec, found)
  }

  async range<T>(range: KeyRange, codec: Lasting<T>, { limit = 0xffffffff, backwards = false } = {}) {
    const found = await this.host(storeRange, { ...range, limit, backwards })
    return found.map(({ key, value }) => ({ key, value: decode(codec, value) }))
  }

  /** How many values a range has, and how many bytes they take. */
  measure(range: KeyRange) {
    return this.host(storeMeasure, range)
  }

  /** Writes all of it or nothing. */
  async write(changes: readonly StoredChange[], erased: readonly KeyRange[] = []) {
    await this.host(storeWrite, { changes, erased })
  }

  /** Saves a copy of the store's key that only `secret` can decrypt. */
  async saveLockedCopy(secret: Bytes) {
    await this.host(storeLockCopy, { secret })
  }

  /** Restores a lost or damaged key of the store from that copy. */
  async unlock(secret: Bytes) {
    await this.host(storeUnlock, { secret })
  }

  /** Where this device keeps the store's key. */
  keyPlace() {
    return this.host(storeKeyPlace, {})
  }

  async erase() {
    await this.host(storeErase, {})
  }
}
