/** Tells the core when the person has left the application alone for ten minutes, and when they are back. */
import * as core from '../core_bridge/core'
import { Presence } from './presence'

const idleAfter = 600_000
/** Input comes many times a second; the clock starts again no more often than this. */
const restartEvery = 5_000

const inputs = ['pointerdown', 'pointermove', 'wheel', 'keydown'] as const

class IdleClock {
  /** What the core was told; nothing at first, when it may still know the last start's. */
  #idle: boolean | undefined
  #started = 0
  #touched = performance.now()
  #timer: ReturnType<typeof setTimeout> | undefined

  /** Counts whatever the person does in a window; the answer ends it. */
  watch(target: Window) {
    const touch = () => this.touch()
    for (const input of inputs) target.addEventListener(input, touch)
    return () => {
      for (const input of inputs) target.removeEventListener(input, touch)
    }
  }

  /** Since the person last did something. */
  get untouchedMs() {
    return performance.now() - this.#touched
  }

  /** The person did something. */
  touch() {
    const now = performance.now()
    this.#touched = now
    if (!this.#idle && this.#timer !== undefined && now - this.#started < restartEvery) return
    this.stop()
    this.#started = now
    this.#timer = setTimeout(() => this.setIdle(true), idleAfter)
    this.setIdle(false)
  }

  async setIdle(idle: boolean) {
    if (idle === this.#idle) return
    this.#idle = idle
    try {
      await core.setIdle({ idle })
      await Presence.refresh()
    } catch {
      // the next input tells the core again
      this.#idle = undefined
    }
  }

  stop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

export const IdleWatch = new IdleClock()
