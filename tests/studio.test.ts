import { afterAll, beforeAll, expect, test } from 'vitest'
import type * as core from '../src/core_bridge/core'
import { People, type Person } from './people'

declare const velwyn: { readonly core: typeof core }

const cameras = ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=device-count=1,fps=10']

let people: People
let ada: Person
let ben: Person

beforeAll(async () => {
  people = await People.gather(...cameras)
  const looking = { VELWYN_LOG: 'calls' }
  ada = people.person('Ada', looking)
  ben = people.person('Ben', looking)
  await Promise.all([ada.open(), ben.open()])
  await Promise.all([ada.createAccount(), ben.createAccount()])
  await ben.join(await ada.createCommunity('Engine'))
  const channelId = await ada.page.evaluate(async () => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const communityId = communities[0]?.communityId ?? ''
    return velwyn.core.createVoiceChannel({ communityId, name: 'Lounge', isPrivate: false, roleIds: [] })
  })
  for (const person of [ada, ben]) await person.key(`join-voice-${channelId}`).click()
})

afterAll(() => people.leave())

/** The machine films, draws and decodes at once. */
const patience = { timeout: 60_000 }

/** The strongest colour at a place of what Ben watches. */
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

test('a camera lies in the corner of what is streamed, and the source changes without a gap', async () => {
  const texture = 4711
  await ada.page.evaluate(async (engineHandle) => {
    const { core } = velwyn
    await core.studioPreview({ engineHandle })
    const [camera] = await core.studioCameras()
    await core.studioSetCamera({ cameraId: camera?.cameraId ?? '', width: 0, height: 0 })
    const quality = { fps: 15, height: 720, encoder: '' }
    await core.streamGoLive({ sourceId: 'test:1', audio: 'off', withMicrophone: false, ...quality })
  }, texture)
  await ben.page.getByText('LIVE').first().click()
  await expect.poll(() => Promise.all([colourAt(0.3, 0.3), colourAt(0.87, 0.87)]), patience).toEqual(['blue', 'green'])
  await ben.page.screenshot({ path: '/tmp/studio1.png' })
  await ada.page.evaluate(() => velwyn.core.streamChangeSource({ sourceId: 'test:2' }))
  await expect.poll(() => colourAt(0.3, 0.3), patience).toBe('red')
  await ben.page.screenshot({ path: '/tmp/studio2.png' })
})
