/** If `VELWYN_FRAME_LOG` is set, prints every five seconds how many frames were drawn per second. */
import { callHost } from './host'
import { printLine } from './host_operations'
import { environmentValue } from './start_data'

const seconds = 5

export const logFrames = () => {
  if (!environmentValue('VELWYN_FRAME_LOG')) return
  let frames = 0
  const count = () => {
    frames++
    requestAnimationFrame(count)
  }
  requestAnimationFrame(count)
  setInterval(() => {
    callHost(printLine, { line: `frames: ${(frames / seconds).toFixed(1)} a second` })
    frames = 0
  }, seconds * 1000)
}
