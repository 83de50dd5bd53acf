/** How loud somebody's streams are heard on this device, which has nothing to do with their voice. */
import { bool, f64, fields, list, text } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'
import { put } from '../../page/store'

const key = 'streams:volumes'
const Volumes = list(fields({ userId: text, volume: f64, muted: bool }))
const asTheyAre = { volume: 1, muted: false }

class StreamVolumes {
  readonly #volumes = new Map<string, { readonly volume: number; readonly muted: boolean }>()
  readonly loaded: Promise<void>

  constructor(private readonly session: Session) {
    this.loaded = this.#load()
  }

  of(userId: string) {
    return this.#volumes.get(userId) ?? asTheyAre
  }

  async set(userId: string, volume: number, muted: boolean) {
    await this.loaded
    this.#volumes.set(userId, { volume: Math.min(1, Math.max(0, volume)), muted })
    const all = [...this.#volumes].map(([userId, loudness]) => ({ userId, ...loudness }))
    await this.session.store.write([put(key, Volumes, all)])
  }

  async #load() {
    for (const { userId, ...loudness } of (await this.session.store.read(key, Volumes)) ?? []) {
      this.#volumes.set(userId, loudness)
    }
  }
}

export const loudnessOfStreams = part((session: Session) => new StreamVolumes(session))
