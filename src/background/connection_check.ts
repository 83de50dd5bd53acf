/**
 * Checks the connection while the application is in the background. The interval becomes shorter if news was waiting, and
 * longer if not.
 */
import * as core from '../core_bridge/core'
import { recall, remember } from '../core_bridge/memory'
import { quietly } from '../core_bridge/quietly'

const setting = 'keepalive_s'
const shortest = 60
const longest = 540
/** How long the core may wait for an answer. */
const waitSeconds = 10

class ConnectionClock {
  #lastAlive = performance.now()
  #seconds = 240
  #loaded = false

  /** Restarts the interval, because the connection has just worked. */
  markAlive() {
    this.#lastAlive = performance.now()
  }

  /** If the interval is over, asks the core how much news was waiting, and runs `fetchNews` if there was any. */
  async check(fetchNews: () => Promise<unknown>) {
    if (!this.#loaded) {
      this.#loaded = true
      const stored = Number.parseInt(await recall(setting), 10)
      if (!Number.isNaN(stored)) this.#seconds = Math.min(longest, Math.max(shortest, stored))
    }
    if (performance.now() - this.#lastAlive < this.#seconds * 1000) return
    this.markAlive()
    const waiting = await quietly(core.keepAlive({ waitSeconds }))
    if (waiting === undefined) return
    this.#seconds =
      waiting > 0 ? Math.max(shortest, Math.floor(this.#seconds / 2)) : Math.min(longest, this.#seconds + 60)
    await remember(setting, String(this.#seconds))
    if (waiting > 0) await fetchNews()
  }
}

export const ConnectionCheck = new ConnectionClock()
