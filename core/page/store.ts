/** The device's store, kept and encrypted by the host. */
import type { RemoteOperation } from '../../src/core_bridge/link'
import { type Codec, decode, encode } from '../../src/core_bridge/wire'
import {
  type KeyRange,
  type StoredChange,
  storeErase,
  storeKeyPlace,
  storeLockCopy,
  storeRange,
  storeRead,
  storeUnlock,
  storeWrite,
} from '../../src/platform/host_operations'
import type { Bytes } from '../model/keys'

export type CallHost = <A, R>(operation: RemoteOperation<A, R>, args: A) => Promise<R>

/** One kind of value in the store. */
export const put = <T>(key: string, codec: Codec<T>, value: T): StoredChange => ({ key, value: encode(codec, value) })
export const remove = (key: string): StoredChange => ({ key })

/** Every key that begins with a text. */
export const under = (prefix: string): KeyRange => ({ from: prefix, to: `${prefix}\uffff` })

const measuredAtOnce = 1000

export class Store {
  #ended = false

  constructor(private readonly ask: CallHost) {}

  /** Nobody is left who could use an answer that comes after the end. */
  readonly host: CallHost = (operation, args) => (this.#ended ? new Promise(() => {}) : this.ask(operation, args))

  /** Whatever still runs reads and writes nothing more. */
  end() {
    this.#ended = true
  }

  async read<T>(key: string, codec: Codec<T>): Promise<T | undefined> {
    const [found] = await this.host(storeRead, { keys: [key] })
    return found && decode(codec, found)
  }

  async range<T>(range: KeyRange, codec: Codec<T>, { limit = 0xffffffff, backwards = false } = {}) {
    const found = await this.host(storeRange, { ...range, limit, backwards })
    return found.map(({ key, value }) => ({ key, value: decode(codec, value) }))
  }

  /** How many values lie in a range, and how large they are together. */
  async measure({ from, to }: KeyRange) {
    let count = 0
    let size = 0
    for (let next = from; ; ) {
      const some = await this.host(storeRange, { from: next, to, limit: measuredAtOnce, backwards: false })
      count += some.length
      for (const { value } of some) size += value.length
      const last = some.at(-1)
      if (!last || some.length < measuredAtOnce) return { count, bytes: size }
      next = `${last.key}\0`
    }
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
