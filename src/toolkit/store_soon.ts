/** What somebody is writing is stored soon after each change, and at once when the page goes. */
import type { ViewState } from './view_state'

/** So much of the writing is lost at most when the program breaks off. */
const storeAfter = 400

/** Answers what stores it now, if it waits for that. */
export const storeSoon = <T>(owner: ViewState, read: () => T, store: (value: T) => unknown) => {
  let stopWaiting: (() => void) | undefined
  const storeNow = () => {
    if (!stopWaiting) return
    stopWaiting()
    stopWaiting = undefined
    store(read())
  }
  owner.react(read, () => {
    stopWaiting ??= owner.after(storeAfter, storeNow)
  })
  owner.listen(window, 'pagehide', storeNow)
  return storeNow
}
