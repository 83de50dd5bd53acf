/** What somebody chose on this device, and is there again at the next start. */
import type { Lasting } from '../../src/core_bridge/wire'
import { put, type Store } from './store'

export class StoredSetting<T extends object> {
  /** As it is at first until `loaded`. */
  present: T
  readonly loaded: Promise<void>
  #isLoaded = false

  constructor(
    private readonly store: Store,
    private readonly key: string,
    private readonly codec: Lasting<T>,
    atFirst: T,
  ) {
    this.present = atFirst
    this.loaded = this.#load()
  }

  /** Holds at once, and for good when it is stored. */
  async change(changes: Partial<T> | ((present: T) => Partial<T>)) {
    // what was stored isn't lost to whoever changes a part of it early; later on nobody sees a moment in between
    if (!this.#isLoaded) await this.loaded
    this.present = { ...this.present, ...(typeof changes === 'function' ? changes(this.present) : changes) }
    await this.store.write([put(this.key, this.codec, this.present)])
  }

  async #load() {
    const stored = await this.store.read(this.key, this.codec)
    if (stored !== undefined) this.present = stored
    this.#isLoaded = true
  }
}
