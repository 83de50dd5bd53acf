import { beforeAll, expect, test } from 'vitest'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const withFakeCamera = ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=device-count=1,fps=10']

const people = await TestPeople.start(...withFakeCamera)
let ada: WindowPerson
let ben: WindowPerson

beforeAll(async () => {
  ada = people.person('Ada', withCoreAccess)
  ben = people.person('Ben', withCoreAccess)
  await Promise.all([ada.open(), ben.open()])
  await Promise.all([ada.createAccount(), ben.createAccount()])
  await ben.join(await ada.createCommunity('Engine'))
  const channelId = await ada.createVoiceChannel()
  for (const person of [ada, ben]) await person.key(`join-voice-${channelId}`).click()
})

/** The dominant colour at a position in the stream that Ben watches. */
const colourAt = (x: number, y: number) =>
  ben.page.evaluate(
    ([x, y]) => {
      const video = document.querySelector<HTMLVideoElement>('[data-key=stream-texture]')
      const context = new OffscreenCanvas(1, 1).getContext('2d')
      if (!video?.videoWidth || !context) return 'nothing'
      context.drawImage(video, x * video.videoWidth, y * video.videoHeight, 1, 1, 0, 0, 1, 1)
      const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
      if (red + green + blue < 60) return 'black'
      return ['red', 'green', 'blue'][[red, green, blue].indexOf(Math.max(red, green, blue))]
    },
    [x, y] as const,
  )

/** Records which colours Ben's stream shows from now on, frame by frame. Call the returned function to get them. */
const recordColours = async () => {
  await ben.page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('[data-key=stream-texture]')
    const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
    const colours: string[] = []
    const noteColour = () => {
      if (!video?.isConnected || !context) return
      context.drawImage(video, 0.3 * video.videoWidth, 0.3 * video.videoHeight, 1, 1, 0, 0, 1, 1)
      const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
      colours.push(Math.max(red, green, blue) < 100 ? 'black' : red > blue ? 'red' : 'blue')
      video.requestVideoFrameCallback(noteColour)
    }
    noteColour()
    Object.assign(window, { colours })
  })
  return () => ben.page.evaluate(() => [...new Set((window as unknown as { colours: string[] }).colours)])
}

/** The id of a view in which the studio shows its preview. */
const engineHandle = 4711

const status = () => ada.page.evaluate((engineHandle) => velwyn.core.studioStatus({ engineHandle }), engineHandle)

const live = async () => (await ada.page.evaluate(() => velwyn.core.streamStatus())).live

const openStudio = async (person: WindowPerson) => {
  await person.key('phone-share-button').click()
  const [studio] = await Promise.all([person.page.waitForEvent('popup'), person.key('share-studio').click()])
  return studio
}

test('the first stream can start with a camera, and the share button returns to the open studio', async () => {
  const studio = await openStudio(ada)
  const press = (key: string) => studio.locator(`[data-key=${key}]`).click()
  await press('studio-camera')
  await studio.getByRole('option', { name: 'fake_device_0' }).click()
  // the button returns to the open studio, without a menu that would cover the next steps
  await ada.key('phone-share-button').click()
  await press('studio-go-live')
  await ada.key('stream-live-strip').waitFor()
  await ben.page.getByText('LIVE').first().click()
  await expect.poll(() => colourAt(0.87, 0.87)).toBe('green')
  await ada.key('stream-open-studio').click()
  expect(ada.page.context().pages()).toHaveLength(2)

  // the window closes before the key is released
  await studio.keyboard.press('Escape').catch(() => {})
  await expect.poll(() => studio.isClosed()).toBe(true)
  expect(await live()).toBe(true)
  await ada.key('stream-stop').click()
  // the camera is released when the stream ends
  expect(await status()).toMatchObject({ sourceId: '' })
  await ben.key('stream-stage').waitFor({ state: 'detached' })
})

test('opening the studio during a stream doesn’t turn the camera on', async () => {
  const cameraIds = await ada.page.evaluate(async (engineHandle) => {
    const { core } = velwyn
    const quality = { fps: 15, height: 720, encoder: '' }
    await core.streamGoLive({ sourceId: 'screen', audio: 'off', ...quality })
    const { cameraId: before } = await core.studioLoad()
    await core.studioPreview({ engineHandle })
    const { cameraId: after } = await core.studioLoad()
    core.streamStop()
    core.studioClosePreview({ engineHandle })
    return { before, after }
  }, engineHandle)
  expect(cameraIds).toEqual({ before: 'fake_device_0', after: '' })
  await expect.poll(() => ben.page.getByText('LIVE').count()).toBe(0)
})

test('viewers see the camera in the corner, the chosen part of the source, and no gap when the source changes', async () => {
  await ada.page.evaluate(async (engineHandle) => {
    const { core } = velwyn
    await core.studioPreview({ engineHandle })
    const [camera] = await core.studioCameras()
    await core.studioSetCamera({ cameraId: camera?.cameraId ?? '', width: 0, height: 0 })
    const quality = { fps: 15, height: 720, encoder: '' }
    await core.streamGoLive({ sourceId: 'test:1', audio: 'off', ...quality })
  }, engineHandle)
  await ben.page.getByText('LIVE').first().click()
  await expect.poll(() => Promise.all([colourAt(0.3, 0.3), colourAt(0.87, 0.87)])).toEqual(['blue', 'green'])

  const shownColours = await recordColours()
  await ada.page.evaluate(() => velwyn.core.streamChangeSource({ sourceId: 'test:2' }))
  await expect.poll(() => colourAt(0.3, 0.3)).toBe('red')
  await expect.poll(shownColours).toEqual(['blue', 'red'])

  const half = { fit: 'fit', x: 0, y: 0, w: 0.5, h: 1 } as const
  await ada.page.evaluate((framing) => velwyn.core.studioSetFraming({ framing }), half)
  await expect.poll(() => Promise.all([colourAt(0.1, 0.3), colourAt(0.3, 0.3)])).toEqual(['black', 'red'])
  expect(await status()).toMatchObject({ cropWidth: 0.5, previewCropX: 0.25, sourceWidth: 1280, cameraProblem: '' })
})

test('a stream continues when the shared window is closed, and when the camera is unplugged', async () => {
  await ada.page.evaluate(async () => {
    const surfaces = ['window', 'monitor']
    navigator.mediaDevices.getDisplayMedia = async () => {
      const canvas = document.createElement('canvas')
      // a captured canvas only delivers frames when it is drawn
      setInterval(() => canvas.getContext('2d')?.fillRect(0, 0, 1, 1), 50)
      const media = canvas.captureStream(10)
      const [track] = media.getVideoTracks()
      const displaySurface = surfaces.shift()
      if (track) track.getSettings = () => ({ displaySurface })
      window.addEventListener('end capture', () => track?.dispatchEvent(new Event('ended')))
      return media
    }
    const openCamera = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const media = await openCamera(constraints)
      window.addEventListener('unplug', () => media.getVideoTracks()[0]?.dispatchEvent(new Event('ended')))
      return media
    }
    const { core } = velwyn
    await core.streamChangeSource({ sourceId: 'screen:1' })
    const { cameraId } = await core.studioLoad()
    await core.studioSetCamera({ cameraId, width: 640, height: 480 })
  })
  // a screen was asked for, but the person chose a window in the browser's dialog
  expect(await status()).toMatchObject({ sourceId: 'window:1', cameraProblem: '' })

  await ada.page.evaluate(async () => {
    for (const name of ['end capture', 'unplug']) window.dispatchEvent(new Event(name))
    // changing the picture's frame doesn't start the camera again
    await velwyn.core.studioSetFraming({ framing: { fit: 'fill', x: 0, y: 0, w: 1, h: 1 } })
  })
  const cameraProblem = 'The camera stopped. Choose it again or another one.'
  expect(await status()).toMatchObject({ sourceId: '', cameraProblem })
  expect(await live()).toBe(true)
  await ada.page.getByText('The shared window was closed. Choose another source.').waitFor()

  // a shared screen can't be closed: if it ends, the person has stopped sharing it in the browser
  await ada.page.evaluate(() => velwyn.core.streamChangeSource({ sourceId: 'screen:1' }))
  await expect.poll(status).toMatchObject({ sourceId: 'screen:1', pictureCount: 1 })
  await ada.page.evaluate(() => window.dispatchEvent(new Event('end capture')))
  expect(await live()).toBe(false)
  await expect.poll(status).toMatchObject({ sourceId: '', pictureCount: 0 })
})

test('a saved setup restores the camera and its position after a restart', async () => {
  await ada.page.evaluate(async () => {
    const { core } = velwyn
    const { place } = await core.studioLoad()
    await core.studioSetPlace({ place: { ...place, shape: 'circle', corner: 'top-left' }, snapsToCorner: false })
    await core.studioSaveSetup({ name: 'Talk' })
    await core.studioSetCamera({ cameraId: '', width: 0, height: 0 })
  })
  await ada.close()
  await ada.open()
  await ada.key('home').waitFor()
  const found = await ada.page.evaluate(async () => {
    const { core } = velwyn
    const { setups } = await core.studioLoad()
    await core.studioApplySetup({ setupId: setups[0]?.setupId ?? '' })
    return core.studioLoad()
  })
  expect(found).toMatchObject({
    setups: [{ name: 'Talk', withCamera: true }],
    cameraId: 'fake_device_0',
    place: { shape: 'circle', corner: 'top-left' },
  })
})

test('the studio closes with its main window', async () => {
  const studio = await openStudio(ben)
  await ben.page.close()
  await expect.poll(() => studio.isClosed()).toBe(true)
})
