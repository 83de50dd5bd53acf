/** Streams a moving picture to a number of watchers, who join one after the other. */
import { Filming } from '../../../core/page/media/filming'

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const filmedMs = 8000

const filmFor = async (watchers: number) => {
  const canvas = document.createElement('canvas')
  canvas.width = 1280
  canvas.height = 720
  const context = canvas.getContext('2d')
  const drawing = setInterval(() => {
    if (!context) return
    context.fillStyle = `hsl(${performance.now() / 50}, 60%, 50%)`
    context.fillRect(0, 0, 1280, 720)
  }, 33)
  const [track] = canvas.captureStream(30).getVideoTracks()
  if (!track) throw new Error('a canvas gives no pictures here')
  const filming = new Filming(track, { fps: 30, height: 720 }, { send() {}, isBehind: false })
  for (let count = 1; count <= watchers; count++) {
    filming.watchers = count
    await wait(1000 / watchers)
  }
  await wait(filmedMs)
  filming.dispose()
  track.stop()
  clearInterval(drawing)
}

declare global {
  var film: typeof filmFor
}
globalThis.film = filmFor
