/**
 * Plays a screen of 1080 lines at 60 pictures a second, while the studio puts a camera into its corner. Measures how many of the
 * pictures come out of the studio, and for how long the page is blocked.
 */
import { Composer, layer } from '../../../core/page/media/composer'
import { whole } from '../../../core/page/media/framing'

const measuredMs = 5000

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Starts a track with a black picture, and counts how many were played. */
const play = (width: number, height: number, fps: number) => {
  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const sink = track.writable.getWriter()
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.fillRect(0, 0, width, height)
  const picture = new VideoFrame(canvas, { timestamp: 0 })
  const startedAt = performance.now()
  const played = { track, count: 0 }
  const timer = setInterval(() => {
    const due = ((performance.now() - startedAt) * fps) / 1000
    for (; played.count < due; played.count++)
      sink.write(new VideoFrame(picture, { timestamp: (played.count * 1e6) / fps }))
  }, 4)
  const end = () => {
    clearInterval(timer)
    track.stop()
    picture.close()
  }
  return Object.assign(played, { end })
}

/** Counts the pictures of a track from now on. */
const countPictures = (track: MediaStreamVideoTrack) => {
  const counted = { count: 0 }
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
  const read = async () => {
    for (;;) {
      const { value: picture } = await reader.read()
      if (!picture) return
      picture.close()
      counted.count++
    }
  }
  void read()
  return counted
}

/** The longest time for which the page is blocked. */
const longestPause = async () => {
  const until = performance.now() + measuredMs
  let longest = 0
  for (let last = performance.now(); last < until; ) {
    await wait(0)
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
}

declare global {
  /** `keptShare` is the share of the screen's pictures that came out of the studio: 0 without one. */
  var measureStudio: (withStudio: boolean) => Promise<{ keptShare: number; pause: number }>
}

globalThis.measureStudio = async (withStudio) => {
  const screen = play(1920, 1080, 60)
  const camera = play(1280, 720, 30)
  const composer = withStudio ? new Composer(60) : undefined
  composer?.film('screen', screen.track)
  composer?.film('camera', camera.track)
  const corner = layer('camera', { x: 0.7, y: 0.7, w: 0.25, h: 0.25 })
  composer?.arrange({ layers: [layer('screen', whole), corner], size: { width: 1920, height: 1080 } })
  const out = composer && countPictures(composer.track)
  await wait(1000)
  const before = { in: screen.count, out: out?.count ?? 0 }
  const pause = await longestPause()
  const keptShare = ((out?.count ?? 0) - before.out) / (screen.count - before.in)
  composer?.dispose()
  screen.end()
  camera.end()
  return { keptShare, pause }
}
