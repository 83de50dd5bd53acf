/**
 * Checks the connection while the application is in the background. The interval becomes shorter if news was waiting, and
 * longer if not.
 */
import * as core from '../core_bridge/core'
import { recall, remember } from '../core_bridge/memory'
import { quietly } from '../core_bridge/quietly'

const setting = 'keepalive_s'
const shortestSeconds = 60
const longestSeconds = 540
/** How long the core waits for the answers of the nodes. */
const waitSeconds = 10

class ConnectionClock {
  #lastAlive = performance.now()
  #intervalSeconds = 240
  #loaded = false

  /** Restarts the interval, because the connection has just worked. */
  restartInterval() {
    this.#lastAlive = performance.now()
  }

  /** If the interval is over, asks the core how much news was waiting, and runs `fetchNews` if there was any. */
  async check(fetchNews: () => Promise<unknown>) {
    if (!this.#loaded) {
      this.#loaded = true
      const stored = Number.parseInt(await recall(setting), 10)
      if (!Number.isNaN(stored)) this.#intervalSeconds = Math.min(longestSeconds, Math.max(shortestSeconds, stored))
    }
    if (performance.now() - this.#lastAlive < this.#intervalSeconds * 1000) return
    this.restartInterval()
    const waiting = await quietly(core.keepAlive({ waitSeconds }))
    if (waiting === undefined) return
    this.#intervalSeconds =
      waiting > 0
        ? Math.max(shortestSeconds, Math.floor(this.#intervalSeconds / 2))
        : Math.min(longestSeconds, this.#intervalSeconds + 60)
    await remember(setting, String(this.#intervalSeconds))
    if (waiting > 0) await fetchNews()
  }
}

export const ConnectionCheck = new ConnectionClock()
