/** Fetches from the web for somebody. What has come counts as their memory; if the node has too little, the fetching ends. */
import { fetchFromWeb, type Limits } from '../../host/system/web'
import type { Holder, Share, Shares } from './shares'

export class Fetching {
  readonly #outOfMemory = new AbortController()
  readonly #memory: Share
  #held = 0

  constructor(memory: Shares, who: Holder) {
    this.#memory = memory.share(who, () => this.#outOfMemory.abort())
  }

  get isOutOfMemory() {
    return this.#outOfMemory.signal.aborted
  }

  /** How many bytes have come and are still needed. */
  get held() {
    return this.#held
  }

  set held(bytes: number) {
    this.#held = bytes
    this.#memory.resize(bytes)
  }

  fetch(address: string, limits: Limits) {
    const before = this.#held
    const received = (bytes: number) => {
      this.held = before + bytes
    }
    return fetchFromWeb(address, { ...limits, received, signal: this.#outOfMemory.signal })
  }
}
