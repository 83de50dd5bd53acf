/** What the studio knows at the next start, on this device: cameras, screens and keys belong to it. */
import { decode } from '../../../src/core_bridge/wire'
import { put, type Store } from '../../page/store'
import { StudioKept } from './model'

const key = 'studio'

export class Kept {
  present = decode(StudioKept, new Uint8Array(1))
  readonly loaded: Promise<void>

  constructor(private readonly store: Store) {
    this.loaded = this.#load()
  }

  async change(changes: Partial<StudioKept>) {
    await this.loaded
    this.present = { ...this.present, ...changes }
    await this.store.write([put(key, StudioKept, this.present)])
  }

  async #load() {
    this.present = (await this.store.read(key, StudioKept)) ?? this.present
  }
}
