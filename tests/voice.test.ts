/*
 * Runs two people with real pages against a node and checks what each of them hears by the pitch
 * of the other's voice: Ada speaks at 600 Hz and Bob at 1500 Hz. Most steps call the core inside a
 * page and then poll the heard tones until they match. The tests share the people, their community
 * and their state, so they have to run in this order: the mute that the first test puts on Bob is
 * relied on by the second and lifted in the last. Broken connections are simulated by a replaced
 * WebSocket class, which is installed when the pages open.
 */
import { beforeAll, expect, test } from 'vitest'
import type * as core from '../src/core_bridge/core'
import { TestNode } from './core_people'
import { speakTone } from './hearing'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const people = await TestPeople.start()

/**
 * Lets the test simulate bad connections in a page. After the event "lines die", nothing arrives or leaves on the sockets that
 * are open then, and they don't report an end. After "lines are slow", new sockets send with a delay of half a second.
 */
const simulateBadLines = () => {
  // Each entry is the same object that its socket holds, so a change made through this list takes
  // effect in the socket.
  const lines: { isDead: boolean; readonly delay: number }[] = []
  let delay = 0
  window.WebSocket = class extends WebSocket {
    /**
     * The delay is copied when the socket is created. A later "lines are slow" therefore leaves
     * open sockets as fast as they were.
     */
    readonly #line = { isDead: false, delay }

    constructor(address: string | URL) {
      super(address)
      // the connection to the person's own host program always works
      if (new URL(address).host !== location.host) lines.push(this.#line)
      // This listener is added in the constructor, before other code can add one, so stopping the
      // event here hides the message from all later listeners.
      this.addEventListener('message', (event) => this.#line.isDead && event.stopImmediatePropagation())
    }

    override send(data: Parameters<WebSocket['send']>[0]) {
      const { isDead, delay } = this.#line
      if (isDead) return
      // The delay is the same for all data of a socket, so the order is kept. Data that already
      // waits in a timer is still sent if the line dies meanwhile.
      if (delay) setTimeout(() => super.send(data), delay)
      else super.send(data)
    }
  }
  window.addEventListener('lines are slow', () => {
    delay = 500
  })
  window.addEventListener('lines die', () => {
    // Sockets created after the event start alive, which is what lets a person reconnect.
    for (const line of lines) line.isDead = true
  })
}

let ada: WindowPerson
let bob: WindowPerson
let heard: Record<'ada' | 'bob', () => Promise<number[]>>
let communityId: string

beforeAll(async () => {
  ada = people.person('Ada', withCoreAccess)
  bob = people.person('Bob', withCoreAccess)
  await Promise.all([ada.open({}, simulateBadLines), bob.open({}, simulateBadLines)])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Engine'))
  // The number is the tone that the person speaks, while the function returns the tones that the
  // person hears: `heard.ada` is expected to contain 1500, `heard.bob` 600.
  heard = { ada: await speakTone(ada, 600), bob: await speakTone(bob, 1500) }
  communityId = await ada.page.evaluate(async () => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    return communities[0]?.communityId ?? ''
  })
})

/** Shares a test picture. */
const goLive = ({ page }: WindowPerson, audio: core.StreamSound) =>
  page.evaluate((audio) => {
    const quality = { fps: 5, height: 720, encoder: '' }
    return velwyn.core.streamGoLive({ sourceId: 'test:1', audio, ...quality })
  }, audio)

/** A WAV file with a tone of 3000 Hz that lasts two seconds. */
const soundFile = () => {
  const length = 32_000 // samples
  // A header of 44 bytes is followed by two bytes for each sample: 44 + 64,000 = 64,044 bytes.
  const wav = new DataView(new ArrayBuffer(44 + length * 2))
  const setText = (at: number, text: string) => {
    for (const [i, letter] of [...text].entries()) wav.setUint8(at + i, letter.charCodeAt(0))
  }
  setText(0, 'RIFF')
  // The size of all that follows this field: 64,044 bytes without the first 8 are 64,036.
  wav.setUint32(4, 36 + length * 2, true)
  setText(8, 'WAVEfmt ')
  wav.setUint32(16, 16, true) // the length of the format, which follows
  wav.setUint16(20, 1, true) // uncompressed
  wav.setUint16(22, 1, true) // channels
  wav.setUint32(24, 16_000, true) // samples a second
  wav.setUint32(28, 32_000, true) // bytes a second
  wav.setUint16(32, 2, true) // bytes a sample
  wav.setUint16(34, 16, true) // bits a sample
  setText(36, 'data')
  wav.setUint32(40, length * 2, true)
  // `i / 16_000` is the time in seconds, so the sine completes 3000 turns a second, about 5.3
  // samples each. The peak of 9000 stays well within the 16 bits of a sample.
  for (let i = 0; i < length; i++) wav.setInt16(44 + i * 2, Math.sin((i / 16_000) * 3000 * 2 * Math.PI) * 9000, true)
  return new Uint8Array(wav.buffer)
}

test('voice and sounds are heard, also after a lost connection and a timeout, until a moderator mutes the person', async () => {
  const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
  const channelId = await ada.page.evaluate((lounge) => velwyn.core.createVoiceChannel(lounge), lounge)
  /** Returns "in" or the error. */
  const join = ({ page }: WindowPerson) =>
    page.evaluate((place) => velwyn.core.voiceJoin(place), { communityId, channelId }).then(() => 'in', String)
  expect(await join(ada)).toBe('in')
  // A failed join returns the error's text instead of rejecting, so the poll tries again until Bob
  // is in.
  await expect.poll(() => join(bob)).toBe('in')
  await expect.poll(heard.bob).toContain(600)
  await expect.poll(heard.ada).toContain(1500)
  const participants = () => ada.page.evaluate(async () => (await velwyn.core.voiceStatus()).people)
  await expect.poll(participants).toMatchObject([{ speaking: true }, { speaking: true }])

  await ada.page.evaluate(() => window.dispatchEvent(new Event('lines die')))
  const isConnecting = () => ada.page.evaluate(async () => (await velwyn.core.voiceStatus()).connecting)
  await expect.poll(isConnecting).toBe(true)
  // The tone has to vanish first. Without this step, the next one could pass with sound from
  // before the connection was lost.
  await expect.poll(heard.bob).not.toContain(600)
  await expect.poll(heard.bob).toContain(600)
  await expect.poll(heard.ada).toContain(1500)
  expect(await isConnecting()).toBe(false)

  // The bytes go to the page as a plain array and are turned into a `Uint8Array` there.
  const sound = { communityId, kind: 'sound', name: 'horn', bytes: [...soundFile()] } as const
  const soundId = await ada.page.evaluate(
    (sound) => velwyn.core.addCommunityEmoji({ ...sound, bytes: new Uint8Array(sound.bytes) }),
    sound,
  )
  /** Returns "played" or the error. */
  const playSound = () =>
    bob.page.evaluate((soundId) => velwyn.core.soundboardPlay({ soundId }), soundId).then(() => 'played', String)
  await expect.poll(playSound).toBe('played')
  await expect.poll(heard.ada).toContain(3000)
  // The second attempt follows at once and must be refused, so it is made only once and not
  // polled.
  expect(await playSound()).toContain('Wait a moment')

  // Only two people are in the channel, so the one who isn't Ada herself is Bob.
  const userId = (await participants()).find(({ isSelf }) => !isSelf)?.userId ?? ''
  const bobSeesThatHeSpeaks = () =>
    bob.page.evaluate(async () => (await velwyn.core.voiceStatus()).people.some((one) => one.isSelf && one.speaking))
  // Nobody lifts the timeout: Bob's tone must stop and then return by itself when the 10 seconds
  // are over.
  const timeout = { communityId, userId, seconds: 10, reason: '' }
  await ada.page.evaluate((timeout) => velwyn.core.setTimeout(timeout), timeout)
  await expect.poll(bobSeesThatHeSpeaks).toBe(false)
  await expect.poll(heard.ada).not.toContain(1500)
  await expect.poll(heard.ada).toContain(1500)
  await expect.poll(bobSeesThatHeSpeaks).toBe(true)

  // This mute isn't undone here. The next test needs it, and the last one removes it.
  await ada.page.evaluate((muted) => velwyn.core.voiceSetServerState(muted), { communityId, userId, serverMuted: true })
  await expect.poll(heard.ada).not.toContain(1500)
  expect(await playSound()).toContain('permission')
  // The mute stops what Bob sends, not what he hears.
  await expect.poll(heard.bob).toContain(600)
  await ada.page.evaluate(() => velwyn.core.voiceLeave())
  await expect.poll(heard.bob).not.toContain(600)
  // closing the page leaves the voice channel
  await bob.page.reload()
  await bob.key('home').waitFor()
  const rooms = () => ada.page.evaluate((communityId) => velwyn.core.voiceRooms({ communityId }), communityId)
  await expect.poll(rooms, { timeout: 5000 }).toEqual([])
})

test('viewers of a stream hear its owner once, at the volume they chose, and not if the owner is muted', async () => {
  // The first test reloaded Bob's page, so his tone and its measurement have to be set up again.
  heard.bob = await speakTone(bob, 1500)
  const lounge = await ada.createVoiceChannel()
  for (const person of [ada, bob]) await person.key(`join-voice-${lounge}`).click()
  // `toEqual` also fails on a second entry, unlike `toContain`, so an additional tone would be
  // noticed.
  await expect.poll(heard.bob).toEqual([600])
  // Returns when the viewer has the picture, so the sound checks that follow apply to a stream
  // that is being watched.
  const show = async (from: WindowPerson, to: WindowPerson, audio: core.StreamSound) => {
    await goLive(from, audio)
    await to.page.getByText('LIVE').first().click()
    await to.key('stream-texture').waitFor({ timeout: 60_000 })
  }
  // Bob is still muted by a moderator
  await show(bob, ada, 'desktop')
  expect(await heard.ada()).toEqual([])
  await bob.key('stream-stop').click()
  // Bob's stream must be gone from Ada's page before she shares, since both directions use the
  // same labels and keys.
  await ada.key('stream-stage').waitFor({ state: 'detached' })

  await show(ada, bob, 'off')
  await expect.poll(heard.bob).toEqual([600])
  const setVolumeOfAda = (volume: number) =>
    bob.page.evaluate(async (volume) => {
      const { people } = await velwyn.core.voiceStatus()
      const userId = people.find(({ isSelf }) => !isSelf)?.userId ?? ''
      await velwyn.core.setUserVolume({ userId, volume })
    }, volume)
  await setVolumeOfAda(0)
  await expect.poll(heard.bob).toEqual([])
  await setVolumeOfAda(1)
  await expect.poll(heard.bob).toEqual([600])
  // there is one microphone: what turns it off in the studio turns it off in the call
  const [studio] = await Promise.all([ada.page.waitForEvent('popup'), ada.key('stream-open-studio').click()])
  const microphone = studio.locator('[data-key=studio-include-mic]').getByRole('switch')
  await microphone.click()
  await expect.poll(heard.bob).toEqual([])
  // The switch has turned the microphone off, so this button turns it on again, and the switch
  // must follow.
  await studio.locator('[data-key=stream-mixer-mute-mic]').click()
  await expect.poll(heard.bob).toEqual([600])
  await expect.poll(() => microphone.isChecked()).toBe(true)
  await studio.close()
  await bob.key('phone-stop-watching').click()
  await expect.poll(heard.bob).toEqual([600])
  for (const person of [ada, bob]) await person.key('voice-leave').click()
})

test('a recorded voice message can be played by others', async () => {
  const channelId = await ada.page.evaluate(async (communityId) => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const { channels = [] } = communities.find((one) => one.communityId === communityId) ?? {}
    const channelId = channels.find(({ isVoice }) => !isVoice)?.channelId ?? ''
    await velwyn.core.voiceRecordStart()
    // Waits for the recorder's own count to reach a second, as recording may start later than the
    // call.
    while (velwyn.core.voiceRecordStatus().elapsedMs < 1000) await new Promise((resolve) => setTimeout(resolve, 50))
    const recorded = await velwyn.core.voiceRecordStop()
    if (!recorded) throw new Error('nothing was recorded')
    const note = { ...recorded, communityId, channelId, text: 'Voice message', fileName: 'voice.webm' }
    await velwyn.core.sendQueued({ localId: await velwyn.core.queueVoiceNote(note) })
    return channelId
  }, communityId)
  const play = () =>
    bob.page.evaluate(
      async (place) => {
        const { lines = [] } = await velwyn.core.linesUpdate({ ...place, limit: 10, token: '' })
        const messageId = lines.find(({ voice }) => voice)?.id ?? ''
        await velwyn.core.voicePlay({ ...place, messageId, positionMs: 0, speed: 1 })
        return velwyn.core.voicePlayStatus()
      },
      { communityId, channelId },
    )
  // Until the message has reached Bob, playing may fail. Such an error becomes `undefined`, which
  // doesn't match, so the poll goes on.
  await expect.poll(() => play().catch(() => undefined)).toMatchObject({ playing: true, speed: 1 })
  const { durationMs = 0 } = (await play()) ?? {}
  // At least 1000 ms were recorded; the lower limit leaves room for loss at the edges.
  expect(durationMs).toBeGreaterThan(500)
  expect([...ada.faults, ...bob.faults]).toEqual([])
})

test('people hear each other again after a restart of the node, and after a move of their community', async () => {
  const channelId = await ada.createVoiceChannel()
  for (const person of [ada, bob]) await person.key(`join-voice-${channelId}`).click()
  // Bob is still muted by a moderator
  await expect.poll(() => bob.key('server-voice-note').count()).toBe(1)
  // Lifts the mute from the first test. Bob is found by the mute itself, so this must run while he
  // is still shown as muted.
  await ada.page.evaluate(async (communityId) => {
    const { people } = await velwyn.core.voiceStatus()
    const userId = people.find(({ serverMuted }) => serverMuted)?.userId ?? ''
    await velwyn.core.voiceSetServerState({ communityId, userId, serverMuted: false })
  }, communityId)
  const bothHear = async () => {
    await expect.poll(heard.ada).toContain(1500)
    await expect.poll(heard.bob).toContain(600)
  }
  await bothHear()

  people.stopNode('SIGKILL')
  // Not just a gap in the sound: the browser draws a lost tone out, and the node is back before that ends.
  const adaMutes = (muted: boolean) => ada.page.evaluate((muted) => velwyn.core.voiceSetMuted({ muted }), muted)
  // Ada's mute forces a silence that can be observed, so that `bothHear` can't succeed with the
  // tone from before the stop.
  await adaMutes(true)
  await expect.poll(heard.bob).not.toContain(600)
  await adaMutes(false)
  await bothHear()

  const newNode = await TestNode.start()
  const move = { communityId, serverAddress: newNode.address }
  await goLive(ada, 'off')
  await bob.page.getByText('LIVE').first().click()
  await bob.key('stream-texture').waitFor()
  // Bob reaches the new node when Ada already shares her screen there
  await bob.page.evaluate(() => window.dispatchEvent(new Event('lines are slow')))
  await ada.page.evaluate((move) => velwyn.core.moveCommunity(move), move)
  // Asks Bob's page, not Ada's, because the move counts as finished only when the other member has
  // the new address too.
  const nodeOfCommunity = () =>
    bob.page.evaluate(async () => (await velwyn.core.communitiesUpdate({ token: '' })).communities?.[0]?.serverAddress)
  await expect.poll(nodeOfCommunity).toBe(newNode.address)
  await bothHear()
  // the stream continues at the new node, with Ada's voice in it
  await bob.key('stream-texture').waitFor()
  await expect.poll(heard.bob).toEqual([600])
  expect(await ada.key('stream-live-strip').count()).toBe(1)
  for (const person of [ada, bob]) {
    expect(await person.key('voice-state').textContent()).toBe('Voice connected')
    expect(await person.key('voice-notice').count()).toBe(0)
  }
})
