/** Tells the core when the person hasn't used the application for ten minutes, and when they use it again. */
import * as core from '../core_bridge/core'
import { Presence } from './presence'

const idleAfterMs = 600_000
/** Input comes many times a second. The timer is restarted at most this often. */
const restartEveryMs = 5_000

const inputs = ['pointerdown', 'pointermove', 'wheel', 'keydown'] as const

class IdleClock {
  /**
   * The state that the core has. Undefined at first, because the core may still have that of the last start: so it gets the new
   * one in any case.
   */
  #idle: boolean | undefined
  #timerStartedAt = 0
  #lastInputAt = performance.now()
  #timer: ReturnType<typeof setTimeout> | undefined

  /** Listens for input in a window. Returns a function that stops this. */
  watch(target: Window) {
    const touch = () => this.touch()
    for (const input of inputs) target.addEventListener(input, touch)
    return () => {
      for (const input of inputs) target.removeEventListener(input, touch)
    }
  }

  /** Time since the last input. */
  get untouchedMs() {
    return performance.now() - this.#lastInputAt
  }

  /** Restarts the timer after input. */
  touch() {
    const now = performance.now()
    this.#lastInputAt = now
    if (!this.#idle && this.#timer !== undefined && now - this.#timerStartedAt < restartEveryMs) return
    this.stop()
    this.#timerStartedAt = now
    this.#timer = setTimeout(() => this.setIdle(true), idleAfterMs)
    this.setIdle(false)
  }

  async setIdle(idle: boolean) {
    if (idle === this.#idle) return
    this.#idle = idle
    try {
      await core.setIdle({ idle })
      await Presence.refresh()
    } catch {
      // the next input tries again
      this.#idle = undefined
    }
  }

  stop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

export const IdleWatch = new IdleClock()
