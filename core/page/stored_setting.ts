/** A setting of this device that is stored, and loaded again at the next start. */
import type { Lasting } from '../../src/core_bridge/wire'
import { put, type Store } from './store'

export class StoredSetting<T extends object> {
  /** The default value until `loaded` resolves. */
  current: T
  readonly loaded: Promise<void>
  #isLoaded = false

  constructor(
    private readonly store: Store,
    private readonly key: string,
    private readonly codec: Lasting<T>,
    atFirst: T,
  ) {
    this.current = atFirst
    this.loaded = this.#load()
  }

  /** Changes the setting at once. Resolves when it is stored. */
  async change(changes: Partial<T> | ((current: T) => Partial<T>)) {
    // A change of one part must keep the other parts that are stored, so loading comes first. After that don't wait, not even
    // for a resolved promise: the old value would show for a moment.
    if (!this.#isLoaded) await this.loaded
    this.current = { ...this.current, ...(typeof changes === 'function' ? changes(this.current) : changes) }
    await this.store.write([put(this.key, this.codec, this.current)])
  }

  async #load() {
    const stored = await this.store.read(this.key, this.codec)
    if (stored !== undefined) this.current = stored
    this.#isLoaded = true
  }
}
