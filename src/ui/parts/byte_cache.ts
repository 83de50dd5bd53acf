/** A cache with limits for its entries and bytes. The entry that wasn't used for the longest time is dropped first. */
export class ByteCache {
  /** The first entry wasn't used for the longest time. */
  readonly #entries = new Map<string, Uint8Array>()
  #totalBytes = 0

  constructor(private readonly limits: { readonly maxBytes: number; readonly maxEntries: number }) {}

  get(key: string) {
    const bytes = this.#entries.get(key)
    if (bytes) {
      this.#entries.delete(key)
      this.#entries.set(key, bytes)
    }
    return bytes
  }

  /** Reads an entry without counting as its use. */
  peek(key: string) {
    return this.#entries.get(key)
  }

  /** The newest entry always stays, even if it alone is above the limit. */
  put(key: string, bytes: Uint8Array) {
    const { maxBytes, maxEntries } = this.limits
    this.#remove(key)
    this.#entries.set(key, bytes)
    this.#totalBytes += bytes.length
    for (const oldest of this.#entries.keys()) {
      const fits = this.#entries.size <= maxEntries && this.#totalBytes <= maxBytes
      if (fits || this.#entries.size === 1) return
      this.#remove(oldest)
    }
  }

  clear() {
    this.#entries.clear()
    this.#totalBytes = 0
  }

  #remove(key: string) {
    this.#totalBytes -= this.#entries.get(key)?.length ?? 0
    this.#entries.delete(key)
  }
}
