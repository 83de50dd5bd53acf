import { messageOf } from '../../src/core_bridge/native_core'

/**
 * Runs an action at once, and again at regular intervals. If it fails, as on a full disk, the error is printed and the next run
 * tries again.
 */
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
