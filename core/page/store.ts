/** The device's store, kept and encrypted by the host. */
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

/** One kind of value in the store. */
export const put = <T>(key: string, codec: Lasting<T>, value: T): StoredChange => ({ key, value: encode(codec, value) })
export const remove = (key: string): StoredChange => ({ key })

/** Every key that begins with a text. */
export const under = (prefix: string): KeyRange => ({ from: prefix, to: `${prefix}\uffff` })

export class Store {
  #ended = false

  constructor(private readonly ask: CallHost) {}

  /** Nobody is left who could use an answer that comes after the end. */
  readonly host: CallHost = (operation, args) => (this.#ended ? new Promise(() => {}) : this.ask(operation, args))

  /** Whatever still runs reads and writes nothing more. */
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

  /** How many values lie in a range, and how many bytes they take. */
  measure(range: KeyRange) {
    return this.host(storeMeasure, range)
  }

  /** All or nothing. */
  async write(changes: readonly StoredChange[], erased: readonly KeyRange[] = []) {
    await this.host(storeWrite, { changes, erased })
  }

  async keepLockedCopy(secret: Bytes) {
    await this.host(storeLockCopy, { secret })
  }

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
