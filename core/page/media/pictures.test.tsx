/*
 * Sends real pictures through the browser's encoder and decoder and checks the colours that come
 * out. `film` passes what a track's filming encodes to its viewers, each of which gives a track
 * again; a video plays that track, and `colourIn` reads single points of it. All this takes time,
 * so most checks poll until the expected colour appears. Whatever a test opens is put into `ends`,
 * which runs after it, even if it failed.
 */
import { afterEach, expect, test } from 'vitest'
import { encode } from '../../../src/core_bridge/wire'
import { createTexture, releaseTexture, setOwnTrack, showTexture } from '../../../src/platform/textures'
import type { Bytes } from '../../model/keys'
import { testPicture } from './capture'
import { Composer, layer } from './composer'
import { Filming } from './filming'
import { whole } from './framing'
import { cameraPixels, PictureChunk, usualColours } from './picture_format'
import { ReceivedPictures } from './received_pictures'

const ends: (() => unknown)[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test doesn't end the same
  // things again.
  for (const end of ends.splice(0)) end()
})

const pictureOf = (media: MediaStream | undefined) => {
  const [track] = media?.getVideoTracks() ?? []
  if (!track) throw new Error('there is no picture')
  ends.push(() => track.stop())
  return track
}

const makeVideo = () => {
  const video = document.createElement('video')
  // Browsers may refuse to start a video by themselves if it has sound.
  video.muted = true
  video.autoplay = true
  return video
}

/** Returns a function that names the strongest colour at a point of the track, by default in the middle. */
const colourOf = (track: MediaStreamTrack) => {
  const video = makeVideo()
  video.srcObject = new MediaStream([track])
  return colourIn(video)
}

const colourIn = (video: HTMLVideoElement) => {
  const canvas = new OffscreenCanvas(8, 8)
  const context = canvas.getContext('2d')
  return (x = 0.5, y = 0.5) => {
    // Until the first picture has arrived the width is 0. The answer is then a word that no test
    // expects, so polling goes on.
    if (!context || video.videoWidth === 0) return 'nothing'
    // Stretches a single pixel over the whole canvas: in a picture of 640 × 360, the point 0.8,
    // 0.8 is the pixel at 512, 288.
    context.drawImage(video, x * video.videoWidth, y * video.videoHeight, 1, 1, 0, 0, 8, 8)
    const [red = 0, green = 0, blue = 0] = context.getImageData(4, 4, 1, 1).data
    if (red + green + blue < 60) return 'black'
    // Whatever isn't dark or more red than blue counts as blue, even grey, so this suits only
    // strongly coloured pictures.
    return red > blue ? 'red' : 'blue'
  }
}

const film = (track: MediaStreamTrack) => {
  const watchers = new Set<(content: Bytes, isKey: boolean) => void>()
  let sent = 0
  const filming = new Filming(
    track,
    { height: 360, fps: 15 },
    {
      isBehind: false,
      send: (content, isKey) => {
        // Counts each encoded picture once, however many viewers get it.
        sent++
        for (const watcher of watchers) watcher(content, isKey)
      },
    },
  )
  ends.push(() => filming.dispose())
  /** Like the node, passes nothing on before a key picture. */
  const watch = () => {
    let hasBegun = false
    const shown = new ReceivedPictures(() => {})
    watchers.add((content, isKey) => {
      // Once true it stays true: a viewer who comes later skips everything up to the next key
      // picture, then gets all that follows.
      hasBegun ||= isKey
      if (hasBegun) shown.handle(content)
    })
    filming.watchers = watchers.size
    ends.push(() => shown.dispose())
    return shown
  }
  return { filming, watch, sent: () => sent }
}

test('viewers see what is sent, also if they come while nothing moves', async () => {
  const canvas = document.createElement('canvas')
  canvas.width = 640
  canvas.height = 360
  const context = canvas.getContext('2d')
  // With a rate of 0 the canvas gives a picture only when `requestFrame` is called, which happens
  // once below. So nothing moves for the rest of the test.
  const still = pictureOf(canvas.captureStream(0))
  const { watch, sent, filming } = film(still)
  if (context) context.fillStyle = '#e53935'
  context?.fillRect(0, 0, 640, 360)
  if (still instanceof CanvasCaptureMediaStreamTrack) still.requestFrame()
  await expect.poll(() => filming.size.width).toBe(640)
  // without viewers nothing is encoded
  expect(sent()).toBe(0)
  const early = watch()
  await expect.poll(colourOf(early.track)).toBe('red')
  // The canvas gives no new picture for this viewer, so it turns red only if the filming sends the
  // last one again, as a key picture.
  const late = watch()
  await expect.poll(colourOf(late.track)).toBe('red')
  expect(late).toMatchObject({ width: 640, height: 360, problem: '' })
  // a view that opens while nothing moves has the picture too
  await expect.poll(colourOf(early.track)).toBe('red')
  const other = pictureOf(testPicture('test:1'))
  filming.use(other)
  await expect.poll(colourOf(late.track)).toBe('blue')
})

test('a dark game is as dark for viewers as it is on the screen', async () => {
  const canvas = document.createElement('canvas')
  canvas.width = 640
  canvas.height = 360
  const context = canvas.getContext('2d')
  if (context) context.fillStyle = 'rgb(40, 40, 40)'
  context?.fillRect(0, 0, 640, 360)
  const shown = film(pictureOf(canvas.captureStream(10))).watch()
  const video = makeVideo()
  video.srcObject = new MediaStream([shown.track])
  const seen = new OffscreenCanvas(1, 1).getContext('2d')
  const brightness = () => {
    if (video.videoWidth > 0) seen?.drawImage(video, 0, 0)
    return seen?.getImageData(0, 0, 1, 1).data[0]
  }
  // With -1 digits the result may differ by less than 5. If the range of the colours were mistaken
  // on the way, 40 would become about 28 or 50, and both fail.
  await expect.poll(brightness).toBeCloseTo(40, -1)
})

test('a screen and a camera are combined into one picture', async () => {
  const composer = new Composer(15)
  ends.push(() => composer.dispose())
  composer.film('screen', pictureOf(testPicture('test:1')))
  composer.film('camera', pictureOf(testPicture('test:2')))
  // Covers 0.7 to 0.95 in both directions, so the point 0.8, 0.8 lies in it and the middle of the
  // picture doesn't.
  const corner = { x: 0.7, y: 0.7, w: 0.25, h: 0.25 }
  composer.arrange({ layers: [layer('screen', whole), layer('camera', corner)] })
  const colour = colourOf(composer.track)
  await expect.poll(() => [colour(), colour(0.8, 0.8)]).toEqual(['blue', 'red'])
  composer.arrange({ layers: [layer('camera', whole), layer('screen', corner)] })
  await expect.poll(() => [colour(), colour(0.8, 0.8)]).toEqual(['red', 'blue'])
  // one alone after the other, as often as the person likes
  for (const [name, shown] of [
    ['screen', 'blue'],
    ['camera', 'red'],
    ['screen', 'blue'],
  ] as const) {
    composer.arrange({ layers: [layer(name, whole)] })
    await expect.poll(() => [colour(), colour(0.8, 0.8)]).toEqual([shown, shown])
    // until the change has faded in
    await new Promise((resolve) => setTimeout(resolve, 400))
  }
})

test('a view of one’s own camera goes on when another camera is chosen', async () => {
  const texture = createTexture('camera')
  const video = makeVideo()
  ends.push(showTexture(texture, video), () => releaseTexture(texture))
  for (const [source, colour] of [
    ['test:1', 'blue'],
    ['test:2', 'red'],
  ] as const) {
    // Only the track changes here. The texture and the video stay the same, so the new colour has
    // to reach a view that is already open.
    setOwnTrack('camera', pictureOf(testPicture(source)))
    await expect.poll(colourIn(video)).toBe(colour)
  }
  setOwnTrack('camera', undefined)
})

const anyChunk: PictureChunk = {
  codec: 'VP9',
  isKey: true,
  width: 10,
  height: 10,
  colours: usualColours,
  data: new Uint8Array(9),
}

// Each case breaks one rule: 9000 is more than `largestSide`, and 4000 × 4000 is 16,000,000
// pixels, which `screenPixels` would allow but `cameraPixels`, about 2 million, doesn't. The last
// two can't be read as a `PictureChunk`.
test.each([
  ['too large', encode(PictureChunk, { ...anyChunk, width: 9000 })],
  ['larger than any camera’s', encode(PictureChunk, { ...anyChunk, width: 4000, height: 4000 })],
  ['of an unknown kind', new Uint8Array([77, 1, 2, 3])],
  ['rubbish', new Uint8Array()],
])('a picture that is %s ends the stream with a note', (_what, content) => {
  const shown = new ReceivedPictures(() => {}, cameraPixels)
  ends.push(() => shown.dispose())
  shown.handle(new Uint8Array(content))
  // Checked without polling: the note has to be there as soon as `handle` returns.
  expect(shown.problem).toBe('Update Velwyn to watch this stream.')
})

test('a picture that is larger than it says ends what is shown', async () => {
  const chunks: EncodedVideoChunk[] = []
  const encoder = new VideoEncoder({ output: (chunk) => chunks.push(chunk), error: () => {} })
  // Wider than `largestSide`, but only 16 lines high, so the frame below needs just 320,000 bytes.
  const [width, height] = [5000, 16]
  encoder.configure({ codec: 'vp09.00.61.08', width, height })
  const frame = new VideoFrame(new Uint8Array(width * height * 4), {
    format: 'RGBX',
    codedWidth: width,
    codedHeight: height,
    timestamp: 0,
  })
  encoder.encode(frame, { keyFrame: true })
  frame.close()
  // The encoder delivers its chunks later; without this wait `chunks` could still be empty when it
  // is read.
  await encoder.flush()
  encoder.close()
  const data = new Uint8Array(chunks[0]?.byteLength ?? 0)
  chunks[0]?.copyTo(data)
  const shown = new ReceivedPictures(() => {})
  ends.push(() => shown.dispose())
  // The header names an allowed size, so the true width of 5000 shows only when the data itself is
  // decoded. That happens later, hence the polling below.
  const header = { codec: 'VP9', isKey: true, width: 1280, height: 720, colours: usualColours } as const
  shown.handle(encode(PictureChunk, { ...header, data }))
  await expect.poll(() => shown.problem).not.toBe('')
  expect(shown.count).toBe(0)
})
