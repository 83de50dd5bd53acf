/**
 * What a view's state stands on. It owns what it starts, such as timers, listeners and reactions, and ends it with its
 * view.
 */
import { compareShallow, configure, reaction } from 'mobx'
import { useEffect, useState } from 'react'

// states are changed by plain assignments; an action is only for several changes that must show at once
configure({ enforceActions: 'never' })

export abstract class ViewState {
  readonly #owned = new Set<() => void>()
  #ended = false

  /** The view has gone: answers that come now are dropped. */
  get ended() {
    return this.#ended
  }

  /** Runs once, when the view is on the screen. */
  start() {}

  /** Ends something together with the view; the answer ends it earlier. */
  own(end: () => void) {
    const once = () => {
      if (this.#owned.delete(once)) end()
    }
    this.#owned.add(once)
    return once
  }

  after(milliseconds: number, act: () => void) {
    const cancel = this.own(() => clearTimeout(timer))
    const timer = setTimeout(() => {
      cancel()
      act()
    }, milliseconds)
    return cancel
  }

  every(milliseconds: number, act: () => void) {
    const timer = setInterval(act, milliseconds)
    return this.own(() => clearInterval(timer))
  }

  listen<K extends keyof WindowEventMap>(target: Window, type: K, act: (event: WindowEventMap[K]) => void): () => void
  listen<K extends keyof DocumentEventMap>(
    target: Document,
    type: K,
    act: (event: DocumentEventMap[K]) => void,
  ): () => void
  listen(target: EventTarget, type: string, act: (event: never) => void) {
    target.addEventListener(type, act as EventListener)
    return this.own(() => target.removeEventListener(type, act as EventListener))
  }

  /** Acts whenever what `read` gives has changed. */
  react<T>(read: () => T, act: (value: T) => void, { fireImmediately = false } = {}) {
    return this.own(reaction(read, act, { fireImmediately, equals: compareShallow }))
  }

  dispose() {
    this.#ended = true
    for (const end of this.#owned) end()
  }
}

/** Makes the state with the view's first drawing and disposes it when the view goes. */
export const useViewState = <S extends ViewState>(create: () => S): S => {
  const [state] = useState(create)
  useEffect(() => {
    state.start()
    return () => state.dispose()
  }, [state])
  return state
}
