/** Streams a moving picture. */
import { Filming } from '../../../core/page/media/filming'

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const streamedMs = 8000

declare global {
  /** Streams for some seconds to that many watchers, who join one after the other. */
  var streamTo: (watchers: number) => Promise<void>
}

globalThis.streamTo = async (watchers) => {
  const canvas = document.createElement('canvas')
  canvas.width = 1280
  canvas.height = 720
  const context = canvas.getContext('2d')
  // Paints a new colour about 30 times a second, as a canvas stream gives a new picture only after
  // the canvas was painted.
  const drawing = setInterval(() => {
    if (!context) return
    context.fillStyle = `hsl(${performance.now() / 50}, 60%, 50%)`
    context.fillRect(0, 0, 1280, 720)
  }, 33)
  const [track] = canvas.captureStream(30).getVideoTracks()
  if (!track) throw new Error('a canvas gives no pictures here')
  // The last argument drops whatever is sent and is never behind, so no network slows the run.
  const filming = new Filming(track, { fps: 30, height: 720 }, { send() {}, isBehind: false })
  for (let count = 1; count <= watchers; count++) {
    filming.watchers = count
    // The joins share one second: 20 watchers come 50 ms apart, and a single one takes it all.
    // Each run thus lasts about nine seconds, whatever the number.
    await wait(1000 / watchers)
  }
  await wait(streamedMs)
  filming.dispose()
  track.stop()
  clearInterval(drawing)
}
