/** Stores a text that is being written: a moment after each change, and immediately when the page closes. */
import type { ViewState } from './view_state'

/** Milliseconds from a change until it is stored. A crash loses no more than that. */
const storeAfterMs = 400

/** Calls `store` with the value of `read` after each change. Returns a function that stores a waiting change immediately. */
export const storeSoon = <T>(owner: ViewState, read: () => T, store: (value: T) => unknown) => {
  let stopWaiting: (() => void) | undefined
  const storeNow = () => {
    if (!stopWaiting) return
    stopWaiting()
    stopWaiting = undefined
    store(read())
  }
  owner.react(read, () => {
    stopWaiting ??= owner.after(storeAfterMs, storeNow)
  })
  owner.listen(window, 'pagehide', storeNow)
  return storeNow
}
