/**
 * An object that owns timers, listeners, connections and the like, and ends them when it is disposed itself. If one is started
 * after that, it is ended immediately.
 */

/** Runs a timer's function. Prints an error in it: no caller could catch it, and in Node.js it would end the process. */
const runForTimer = async (act: () => unknown) => {
  try {
    await act()
  } catch (error) {
    console.error(error)
  }
}

export class Owner {
  readonly #owned = new Set<() => void>()
  #ended = false

  /** True after `dispose`. Callers check it after waiting for something, and drop the result. */
  get ended() {
    return this.#ended
  }

  /** Calls `end` when the owner is disposed. Returns a function that calls it earlier. */
  own(end: () => void) {
    const once = () => {
      if (this.#owned.delete(once)) end()
    }
    this.#owned.add(once)
    if (this.#ended) once()
    return once
  }

  after(milliseconds: number, act: () => unknown) {
    const timer = setTimeout(() => {
      cancel()
      runForTimer(act)
    }, milliseconds)
    const cancel = this.own(() => clearTimeout(timer))
    return cancel
  }

  /** Resolves after this time, but never after the owner has been disposed. */
  wait(milliseconds: number) {
    return new Promise<void>((resolve) => this.after(milliseconds, resolve))
  }

  every(milliseconds: number, act: () => unknown) {
    const timer = setInterval(() => runForTimer(act), milliseconds)
    return this.own(() => clearInterval(timer))
  }

  listen<K extends keyof WindowEventMap>(target: Window, type: K, act: (event: WindowEventMap[K]) => void): () => void
  listen<K extends keyof DocumentEventMap>(
    target: Document,
    type: K,
    act: (event: DocumentEventMap[K]) => void,
  ): () => void
  listen(target: EventTarget, type: string, act: (event: Event) => void): () => void
  listen(target: EventTarget, type: string, act: (event: never) => void) {
    target.addEventListener(type, act as EventListener)
    return this.own(() => target.removeEventListener(type, act as EventListener))
  }

  dispose() {
    this.#ended = true
    for (const end of this.#owned) end()
  }
}
