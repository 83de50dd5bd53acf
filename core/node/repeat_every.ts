import { messageOf } from '../../src/core_bridge/native_core'

/** Does something at once, and then again and again. What fails, as on a full disk, is written down and tried the next time. */
export const repeatEvery = (everyMs: number, action: () => void) => {
  const attempt = () => {
    try {
      action()
    } catch (error) {
      console.error(messageOf(error))
    }
  }
  attempt()
  setInterval(attempt, everyMs).unref()
}
