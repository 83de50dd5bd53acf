/**
 * Listeners for tables or rooms, by `tableText` or `roomText`. They are called after the call that made the change has
 * returned.
 */
import type { Listener, Stop } from './controller'

export class Subscribers<T = void> {
  readonly #listeners = new Map<string, Set<Listener<T>>>()

  add(key: string, listener: Listener<T>): Stop {
    const listeners = this.#listeners.get(key) ?? new Set()
    this.#listeners.set(key, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  tell(key: string, value: T) {
    const listeners = this.#listeners.get(key)
    queueMicrotask(() => {
      for (const listener of listeners ?? []) listener(value)
    })
  }

  end() {
    for (const listeners of this.#listeners.values()) listeners.clear()
  }
}
