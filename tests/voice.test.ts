import { afterAll, beforeAll, expect, test } from 'vitest'
import type * as core from '../src/core_bridge/core'
import { People, type Person } from './people'

declare const velwyn: { readonly core: typeof core }

let people: People

beforeAll(async () => {
  people = await People.gather()
})

afterAll(() => people.leave())

/** Gives somebody a tone instead of a microphone, and answers which tones of others they hear now. */
const tuneIn = async ({ page }: Person, hertz: number) => {
  await page.evaluate((hertz) => {
    const own = new AudioContext({ sampleRate: 48_000 })
    const loudness = new GainNode(own, { gain: 0.3 })
    const out = new MediaStreamAudioDestinationNode(own)
    const oscillator = new OscillatorNode(own, { frequency: hertz })
    oscillator.connect(loudness).connect(out)
    oscillator.start()
    navigator.mediaDevices.getUserMedia = async () => out.stream.clone()
    const analysers: AnalyserNode[] = []
    const connect = AudioContext.prototype.createMediaStreamSource
    AudioContext.prototype.createMediaStreamSource = function (stream) {
      const source = connect.call(this, stream)
      const analyser = new AnalyserNode(this, { fftSize: 4096, smoothingTimeConstant: 0 })
      source.connect(analyser)
      analysers.push(analyser)
      return source
    }
    const heard = () =>
      analysers.map((analyser) => {
        const strengths = new Float32Array(analyser.frequencyBinCount)
        analyser.getFloatFrequencyData(strengths)
        const strongest = strengths.indexOf(Math.max(...strengths))
        return (strengths[strongest] ?? -100) > -70 ? Math.round((strongest * 48_000) / 4096 / 100) * 100 : 0
      })
    Object.assign(globalThis, { heard })
  }, hertz)
  return () => page.evaluate(() => (globalThis as unknown as { heard(): number[] }).heard())
}

test('one person’s tone reaches the other, sealed, until a moderator mutes them', async () => {
  const looking = { VELWYN_LOG: 'calls' }
  const ada = people.person('Ada', looking)
  const bob = people.person('Bob', looking)
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Engine'))
  const heard = { ada: await tuneIn(ada, 600), bob: await tuneIn(bob, 1500) }

  const place = await ada.page.evaluate(async () => {
    const [community] = (await velwyn.core.communitiesUpdate({ token: '' })).communities ?? []
    const communityId = community?.communityId ?? ''
    const channelId = await velwyn.core.createVoiceChannel({
      communityId,
      name: 'Lounge',
      isPrivate: false,
      roleIds: [],
    })
    return { communityId, channelId }
  })
  const join = ({ page }: Person) =>
    page.evaluate(async (place) => {
      // a filter that knows speech lets no tone pass
      const settings = { ...(await velwyn.core.voiceSettings()), profile: 'studio' as const }
      await velwyn.core.setVoiceSettings({ settings })
      await velwyn.core.voiceJoin(place)
    }, place)
  await join(ada)
  await expect.poll(() => join(bob).then(() => 'in', String)).toBe('in')
  await expect.poll(heard.bob).toContain(600)
  await expect.poll(heard.ada).toContain(1500)
  const speaking = () =>
    ada.page.evaluate(async () => (await velwyn.core.voiceStatus()).people.map((one) => one.speaking))
  await expect.poll(speaking).toEqual([true, true])

  const bobsId = await bob.page.evaluate(
    async () => (await velwyn.core.voiceStatus()).people.find((one) => one.isSelf)?.userId ?? '',
  )
  await ada.page.evaluate((of) => velwyn.core.voiceSetServerState({ ...of, serverMuted: true }), {
    communityId: place.communityId,
    userId: bobsId,
  })
  await expect.poll(heard.ada).not.toContain(1500)
  expect(await heard.bob()).toContain(600)
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
