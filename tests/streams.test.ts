import { afterEach, beforeAll, expect, test } from 'vitest'
import type * as core from '../src/core_bridge/core'
import { listenForTones } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const withFakeCameras = ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=device-count=2,fps=10']

const people = await TestPeople.start(...withFakeCameras)
let ada: WindowPerson
let ben: WindowPerson
let cem: WindowPerson
let dee: WindowPerson
let channelId: string

beforeAll(async () => {
  ada = people.person('Ada', withCoreAccess)
  ben = people.person('Ben', withCoreAccess)
  cem = people.person('Cem')
  dee = people.person('Dee')
  const all = [ada, ben, cem, dee]
  await Promise.all(all.map((person) => person.open(person === cem ? { width: 390, height: 800 } : {})))
  await Promise.all(all.map((person) => person.createAccount()))
  const link = await ada.createCommunity('Engine')
  await Promise.all([ben, cem, dee].map((person) => person.join(link)))
  channelId = await ada.createVoiceChannel()
}, 180_000)

// even if a test has failed, the next one starts outside of the call
afterEach(async () => {
  for (const person of [ada, ben, cem, dee]) {
    const leave = person.key('voice-leave')
    if (await leave.isVisible()) await leave.click()
  }
})

const joinVoice = (person: WindowPerson) => person.key(`join-voice-${channelId}`).click()

const goLive = async (audio: core.StreamSound, person = ada) => {
  // the button appears when the node has let the person in
  await person.key('phone-share-button').waitFor()
  await person.page.evaluate((audio) => {
    const quality = { fps: 10, height: 720, encoder: '' }
    return velwyn.core.streamGoLive({ sourceId: 'test:1', audio, ...quality })
  }, audio)
}

const watch = async (person: WindowPerson) => {
  await person.page.getByText('LIVE').first().click()
  await person.key('stream-stage').waitFor()
}

/** Whether the stream in a person's window shows the blue test picture. */
const seesBlue = ({ page }: Pick<WindowPerson, 'page'>) =>
  page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('[data-key=stream-texture]')
    const context = new OffscreenCanvas(1, 1).getContext('2d')
    if (!video?.videoWidth || !context) return false
    context.drawImage(video, 0, 0, 1, 1)
    const [red = 0, , blue = 0] = context.getImageData(0, 0, 1, 1).data
    return blue > 180 && red < 90
  })

test('three people watch a shared screen with sound beside two cameras; one of them joins late', async () => {
  const heard = await listenForTones(ben)
  await joinVoice(ada)
  await joinVoice(ben)
  await cem.key('fold-channels').click()
  await joinVoice(cem)
  // a click next to the drawer closes it
  await cem.page.mouse.click(380, 400)

  await ben.key('camera-button').click()
  await cem.key('camera-button').click()
  // the call view with both cameras opens by itself
  await expect.poll(() => ada.page.locator('[data-key^=camera-texture]').count()).toBe(2)

  await goLive('desktop')
  await ada.key('stream-live-strip').waitFor()
  await watch(ben)
  await expect.poll(() => seesBlue(ben)).toBe(true)
  await expect.poll(heard).toContain(900)
  await cem.page.locator('[data-key^=call-tile]').getByText('LIVE').click()
  await expect.poll(() => seesBlue(cem)).toBe(true)

  await joinVoice(dee)
  await watch(dee)
  await expect.poll(() => seesBlue(dee)).toBe(true)
  await expect.poll(() => ada.key('stream-viewers').textContent()).toContain('3')

  const hasSmallWindow = () => ben.page.evaluate(() => document.pictureInPictureElement !== null)
  await ben.key('stream-small-window').click()
  await expect.poll(hasSmallWindow).toBe(true)
  const [ownWindow] = await Promise.all([ben.page.waitForEvent('popup'), ben.key('stream-own-window').click()])
  await expect.poll(() => seesBlue({ page: ownWindow })).toBe(true)
  expect(await ownWindow.title()).toBe("Ada's stream – Velwyn")
  // the stream has left the centre of the main window
  await ben.key('stream-stage').waitFor({ state: 'detached' })
  await expect.poll(hasSmallWindow).toBe(false)
  await ownWindow.keyboard.press('f')
  await ownWindow.locator('[data-key=stream-window-picture]:fullscreen').waitFor()

  await ada.key('stream-stop').click()
  await ownWindow.getByText('That stream has ended.').waitFor()
  for (const person of [cem, dee]) await person.key('stream-stage').waitFor({ state: 'detached' })
  await expect.poll(heard).not.toContain(900)
  expect([ada, ben, cem, dee].flatMap(({ faults }) => faults)).toEqual([])
})

test('a stream ends with a notice if its owner loses the permission to share', async () => {
  await joinVoice(ben)
  await goLive('off', ben)
  await ben.key('stream-live-strip').waitFor()
  await ada.page.evaluate(async (channelId) => {
    const { core } = velwyn
    const { communities = [] } = await core.communitiesUpdate({ token: '' })
    const place = { communityId: communities[0]?.communityId ?? '', channelId }
    const share = 256 // the bit of this permission
    await core.setChannelOverwrite({ ...place, kind: 'role', targetId: '0', allow: 0, deny: share })
  }, channelId)
  await ben.page.getByText("You can't share your screen in this channel.").waitFor()
  await ben.key('stream-live-strip').waitFor({ state: 'detached' })
})

test('cameras and screens are visible again after a restart of the node', async () => {
  await joinVoice(ada)
  await joinVoice(ben)
  await ada.key('camera-button').click()
  const visibleCameras = () => ben.page.locator('[data-key^=camera-texture]').count()
  await expect.poll(visibleCameras).toBe(1)
  people.stopNode('SIGKILL')
  await expect.poll(visibleCameras).toBe(0)
  await expect.poll(visibleCameras).toBe(1)

  await goLive('off')
  await watch(ben)
  await expect.poll(() => seesBlue(ben)).toBe(true)
  const watchedStreamId = () =>
    ben.page.evaluate(async () => {
      const { streams } = await velwyn.core.streamStatus()
      return streams.find(({ camera, pictureCount }) => !camera && pictureCount > 0)?.id ?? 0
    })
  const before = await watchedStreamId()
  people.stopNode('SIGKILL')
  await expect.poll(watchedStreamId).not.toBeOneOf([0, before])
  await expect.poll(() => seesBlue(ben)).toBe(true)
})

test('a stream survives a short loss of its connection, and ends after a permanent one', async () => {
  await ada.page.evaluate(() => {
    const sockets: WebSocket[] = []
    let isCut = false
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL) {
        if (isCut) throw new Error('there is no connection')
        super(address)
        sockets.push(this)
      }
    }
    window.addEventListener('cut', (event) => {
      isCut = event instanceof CustomEvent && event.detail === 'for good'
      for (const socket of sockets) if (socket.url.includes('/pictures/')) socket.close()
    })
  })
  const cut = (how: string) =>
    ada.page.evaluate((detail) => window.dispatchEvent(new CustomEvent('cut', { detail })), how)
  await joinVoice(ada)
  await joinVoice(ben)
  await goLive('off')
  await watch(ben)
  await expect.poll(() => seesBlue(ben)).toBe(true)

  const pictures = () =>
    ben.page.evaluate(async () => {
      const { streams } = await velwyn.core.streamStatus()
      return streams.find(({ camera }) => !camera)?.pictureCount ?? 0
    })
  await cut('for a moment')
  const before = await pictures()
  await expect.poll(pictures).toBeGreaterThan(before + 20)

  await cut('for good')
  await Promise.all([
    ben.key('stream-stage').waitFor({ state: 'detached' }),
    ada.page.getByText('The stream connection was lost.').waitFor(),
  ])
})
