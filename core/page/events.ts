/**
 * Events that the core sends to the application: texts that name what has changed. Equal ones of the same moment are sent once.
 * An empty text means that anything may have changed (`src/core_bridge/core_events.ts`).
 */
import { dataReply } from '../../src/core_bridge/link'
import { text } from '../../src/core_bridge/wire'

export class Events {
  readonly #listeners = new Set<(message: Uint8Array) => void>()
  readonly #waiting = new Set<string>()

  listen(post: (message: Uint8Array) => void) {
    this.#listeners.add(post)
    return () => {
      this.#listeners.delete(post)
    }
  }

  emit(event: string) {
    if (this.#waiting.size === 0) queueMicrotask(() => this.#post())
    this.#waiting.add(event)
  }

  #post() {
    const events = [...this.#waiting]
    this.#waiting.clear()
    for (const event of events) for (const post of this.#listeners) post(dataReply(text, event))
  }
}
