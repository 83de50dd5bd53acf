/**
 * Whatever starts something owns it, such as timers, listeners and connections, and ends it with itself. What begins late,
 * after the end, ends at once.
 */

/** Nobody waits for a timer: its failure is written where faults are looked for and ends no process. */
const runAlone = async (act: () => unknown) => {
  try {
    await act()
  } catch (error) {
    console.error(error)
  }
}

export class Owner {
  readonly #owned = new Set<() => void>()
  #ended = false

  /** Answers that come now are dropped. */
  get ended() {
    return this.#ended
  }

  /** Ends something together with its owner; the answer ends it earlier. */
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
      runAlone(act)
    }, milliseconds)
    const cancel = this.own(() => clearTimeout(timer))
    return cancel
  }

  /** Ends after so long; never, once its owner has ended. */
  wait(milliseconds: number) {
    return new Promise<void>((resolve) => this.after(milliseconds, resolve))
  }

  every(milliseconds: number, act: () => unknown) {
    const timer = setInterval(() => runAlone(act), milliseconds)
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
