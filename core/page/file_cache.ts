/**
 * A cache for pictures, files and GIFs that were looked at, so that they show at once and without the node. It has limits for
 * its size; what wasn't looked at for longest is deleted first.
 */
import { bytes, u32, u64, type Value } from '../../src/core_bridge/wire'
import { field, growing } from '../model/growing'
import { dayMs } from '../model/times'
import { put, remove, type Store, under } from './store'

const kinds = ['picture', 'file', 'gif', 'icon'] as const
export type CachedKind = (typeof kinds)[number]

const Entry = growing({ size: field(1, u32), usedAt: field(2, u64) })

interface CachedFile extends Value<typeof Entry> {
  readonly kind: CachedKind
}

/** The limit for portraits, emoji and the like: strangers can change theirs all the time. */
const iconMib = 100
const defaultLimits = { pictureMib: 500, gifMib: 100 }
const Limits = growing({
  pictureMib: field(1, u32, defaultLimits.pictureMib),
  gifMib: field(2, u32, defaultLimits.gifMib),
})
export type Limits = Value<typeof Limits>

const mebibyte = 1024 ** 2

const entryFolder = 'kept-entry/'
const contentFolder = 'kept/'
const limitsKey = 'kept-limits'

export class FileCache {
  /** By kind and id. */
  readonly #entries = new Map<string, CachedFile>()
  #limits: Limits = defaultLimits
  #loading: Promise<void> | undefined

  constructor(private readonly store: Store) {}

  async get(kind: CachedKind, id: string) {
    await this.#load()
    const name = `${kind}/${id}`
    const entry = this.#entries.get(name)
    if (!entry) return undefined
    const used = { ...entry, usedAt: Date.now() }
    this.#entries.set(name, used)
    // store the time only once a day: that is exact enough after a restart
    if (used.usedAt - entry.usedAt > dayMs) await this.store.write([put(entryFolder + name, Entry, used)])
    return this.store.read(contentFolder + name, bytes)
  }

  async put(kind: CachedKind, id: string, content: Uint8Array) {
    await this.#load()
    const name = `${kind}/${id}`
    const entry = { kind, size: content.length, usedAt: Date.now() }
    this.#entries.set(name, entry)
    await this.store.write([put(contentFolder + name, bytes, content), put(entryFolder + name, Entry, entry)])
    await this.#makeRoom()
  }

  /** How many bytes there are of each kind. */
  async sizes() {
    await this.#load()
    const sizes = { picture: 0, file: 0, gif: 0, icon: 0 }
    for (const { kind, size } of this.#entries.values()) sizes[kind] += size
    return sizes
  }

  async limits() {
    await this.#load()
    return this.#limits
  }

  async setLimits(limits: Limits) {
    await this.#load()
    await this.store.write([put(limitsKey, Limits, limits)])
    this.#limits = limits
    await this.#makeRoom()
  }

  async clear() {
    await this.#load()
    await this.store.write([], [under(contentFolder), under(entryFolder)])
    this.#entries.clear()
  }

  #load() {
    this.#loading ??= (async () => {
      for (const kind of kinds) {
        const found = await this.store.range(under(`${entryFolder}${kind}/`), Entry)
        for (const { key, value } of found) this.#entries.set(key.slice(entryFolder.length), { ...value, kind })
      }
      this.#limits = (await this.store.read(limitsKey, Limits)) ?? defaultLimits
    })()
    return this.#loading
  }

  /** Files share the limit of the pictures. */
  async #makeRoom() {
    const { pictureMib, gifMib } = this.#limits
    const room = { picture: pictureMib * mebibyte, gif: gifMib * mebibyte, icon: iconMib * mebibyte }
    const gone: string[] = []
    for (const [name, { kind, size }] of [...this.#entries].sort(([, a], [, b]) => b.usedAt - a.usedAt)) {
      const limited = kind === 'file' ? 'picture' : kind
      room[limited] -= size
      if (room[limited] < 0) gone.push(name)
    }
    if (gone.length === 0) return
    for (const name of gone) this.#entries.delete(name)
    await this.store.write(gone.flatMap((name) => [remove(contentFolder + name), remove(entryFolder + name)]))
  }
}
