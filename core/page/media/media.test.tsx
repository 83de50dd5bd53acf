/*
 * Runs the sound code of a call and of voice recordings on generated tones and noise, and judges
 * the result by what is measured at the output. For a call, `speak` links a tone's track to the
 * speakers through encoding, sealing, opening and playing, and keeps the packets so that tests can
 * count or replay them. For a microphone, `plugIn` replaces `getUserMedia`, so that a test sound
 * comes out of it. Sound takes real time to arrive, so most checks poll. Whatever a test opens
 * puts its clean-up into the shared `ends`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Noise, Tone, toneMeterAt } from '../../../tests/tones'
import { type Bytes, randomBytes } from '../../model/keys'
import { type Packet, Stream } from '../../protocol/media'
import { decibelsOf } from './loudness'
import { Microphone, type MicrophoneSettings } from './microphone'
import { SoundPlayer } from './playback'
import { Recording } from './recording'
import { OpenedStreams, SealedStream } from './sealed_stream'
import { SoundSender } from './sound_sender'
import { Speakers } from './speakers'
import { Talking } from './talking'
import { Voice } from './voice'
import { VoiceGate } from './voice_gate'

const ends: (() => unknown)[] = []
// `splice(0)` empties the list while handing out its entries, so each clean-up runs once and the
// next test starts with none. They run in the order in which they were added.
afterEach(() => {
  for (const end of ends.splice(0)) end()
})

const automatic = { thresholdDb: undefined, pushToTalk: false, releaseMs: 0 }

const fault = (error: unknown) => {
  throw error
}

/** Sends a tone all the way: encoded, sealed, opened and played. */
const speak = (hertz: number, speakers: Speakers, hearers = new Map<string, Bytes>()) => {
  const secret = randomBytes(32)
  const tone = new Tone(hertz)
  const voice = new Voice(speakers)
  const opened = new OpenedStreams((_stream, content) => voice.play(content))
  opened.takeKey(secret)
  const packets: Packet[] = []
  // Each packet is opened as soon as it is sealed, with the same secret on both sides. The copy in
  // `packets` lets a test hand it over a second time.
  const sealed = new SealedStream(Stream.voice, { secret, hearers }, (packet) => {
    packets.push(packet)
    opened.handle(packet)
  })
  const speaking = new SoundSender(tone.track, new VoiceGate(automatic), (content) => sealed.pass(content), fault)
  ends.push(
    () => speaking.stop(),
    () => voice.close(),
    () => tone.stop(),
  )
  return { tone, voice, packets, sealed, opened }
}

const openSpeakers = () => {
  const speakers = new Speakers()
  ends.push(() => speakers.close())
  return { speakers, heard: toneMeterAt(speakers.input) }
}

/** Silences a tone, and waits until no more of it is sent or heard. */
const silence = async ({ tone, packets, voice }: ReturnType<typeof speak>) => {
  tone.loudness = 0
  // Each new packet starts the wait again. It is measured on the tone's own clock, and is over
  // when more than 300 ms of it have passed without a packet. The level is awaited afterwards,
  // because sound that was already sent may still be playing.
  let [count, since] = [packets.length, tone.playedMs]
  await expect
    .poll(() => {
      if (packets.length !== count) [count, since] = [packets.length, tone.playedMs]
      return tone.playedMs - since
    })
    .toBeGreaterThan(300)
  await expect.poll(() => voice.level).toBe(0)
}

/** Within 20 hertz. */
const near = (hertz: number) => expect.closeTo(hertz, -1.6)

/** Makes a test sound the microphone. */
const plugIn = (tone: Tone | Noise) => {
  // Each call gets a fresh clone. Stopping the tracks of one clone therefore leaves the tone
  // running for the next call.
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => tone.stream.clone())
  ends.push(() => opened.mockRestore())
  return opened
}

const plain: MicrophoneSettings = { device: '', volume: 1, noise: 'off', echoCancellation: false, autoGain: false }

test('a spoken tone is heard as the same tone, until its speaker is silent', async () => {
  const { speakers, heard } = openSpeakers()
  const spoken = speak(700, speakers)
  await expect.poll(heard).toEqual(near(700))
  await expect.poll(() => spoken.voice.level).toBeGreaterThan(0.5)
  spoken.tone.hertz = 1500
  await expect.poll(heard).toEqual(near(1500))
  await silence(spoken)
  await expect.poll(heard).toBe(0)
})

test('versions without tags can play a voice that has tags for many hearers', async () => {
  const { speakers, heard } = openSpeakers()
  // The receiving side in `speak` is given only the secret and is told nothing of the 49 hearers,
  // so hearing the tone shows that their tags don't get in its way.
  speak(700, speakers, new Map(Array.from({ length: 49 }, (_, i) => [`${i}`, randomBytes(32)])))
  await expect.poll(heard).toEqual(near(700))
})

test('each person is as loud as the listener wants', async () => {
  const { speakers, heard } = openSpeakers()
  const [low, high] = [speak(500, speakers), speak(2000, speakers)]
  low.voice.volume = 0.2
  await expect.poll(heard).toEqual(near(2000))
  high.voice.volume = 0
  await expect.poll(heard).toEqual(near(500))
  // The low voice still has a volume of 0.2, so the high one drowns it again.
  high.voice.volume = 2
  await expect.poll(heard).toEqual(near(2000))
})

test('packets can only be opened with the key, and each is played once', async () => {
  const { speakers } = openSpeakers()
  const spoken = speak(700, speakers)
  const { packets, opened, sealed, voice } = spoken
  await expect.poll(() => packets.length).toBeGreaterThan(20)
  await silence(spoken)
  const contents: Bytes[] = []
  const stranger = new OpenedStreams((_stream, content) => contents.push(content))
  stranger.takeKey(randomBytes(32))
  // The stranger holds another key and must get nothing out of these. `opened` has had all of them
  // once already, so a second round must not make the voice sound again.
  for (const packet of packets) {
    stranger.handle(packet)
    opened.handle(packet)
  }
  const secret = randomBytes(32)
  stranger.takeKey(secret)
  // The tone is silent by now, so the single byte passed next makes the last packet. The stranger
  // knows this new secret and is given that packet twice. One entry in `contents` then proves
  // three things: the earlier packets gave nothing, the right key opens, and the repetition is
  // dropped.
  sealed.takeKey({ secret, hearers: new Map() })
  sealed.pass(new Uint8Array([1]))
  await silence(spoken)
  const last = packets.at(-1)
  for (const packet of last ? [last, last] : []) stranger.handle(packet)
  await expect.poll(() => contents).toHaveLength(1)
  expect(voice.level).toBe(0)
})

const openMicrophone = (speakers: Speakers, input: Tone | Noise) => {
  const getUserMedia = plugIn(input)
  const microphone = new Microphone(speakers.context, fault)
  ends.push(
    () => microphone.close(),
    () => input.stop(),
  )
  // The track is taken here once, before the first `use`. Tests listen to this one source
  // throughout, so it has to stay valid when the settings or the device change.
  return {
    getUserMedia,
    microphone,
    sound: speakers.context.createMediaStreamSource(new MediaStream([microphone.track])),
  }
}

test('the strong filter takes noise away', async () => {
  const { speakers } = openSpeakers()
  const { microphone, sound } = openMicrophone(speakers, new Noise())
  const analyser = new AnalyserNode(speakers.context)
  sound.connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  const loudness = () => {
    analyser.getFloatTimeDomainData(samples)
    return decibelsOf(samples)
  }
  // The noise is measured unfiltered first, so that the low value afterwards can only come from
  // the filter. The last step shows that it can be switched off again.
  await microphone.use(plain)
  await expect.poll(loudness).toBeGreaterThan(-40)
  await microphone.use({ ...plain, noise: 'strong' })
  await expect.poll(loudness).toBeLessThan(-70)
  await microphone.use(plain)
  await expect.poll(loudness).toBeGreaterThan(-40)
})

test('when a microphone is unplugged, another one takes over', async () => {
  const { speakers } = openSpeakers()
  const { microphone, sound, getUserMedia } = openMicrophone(speakers, new Tone(700))
  const heard = toneMeterAt(sound)
  await microphone.use({ ...plain, device: 'Headset' })
  const stream: MediaStream = await getUserMedia.mock.results[0]?.value
  // `stop()` doesn't fire "ended" on a track, so the event that an unplugged device would cause is
  // sent by hand.
  for (const track of stream.getTracks()) {
    track.stop()
    track.dispatchEvent(new Event('ended'))
  }
  await expect.poll(() => getUserMedia.mock.calls.length).toBe(2)
  await expect.poll(heard).toEqual(near(700))
  getUserMedia.mockRejectedValue(new DOMException('', 'NotFoundError'))
  await expect(microphone.use(plain)).rejects.toThrow('no microphone found')
})

test('after joining without a microphone, one that is plugged in is used', async () => {
  const { speakers } = openSpeakers()
  const tone = new Tone(700)
  const getUserMedia = plugIn(tone)
  // Only the first request fails. Later ones get the tone again from `plugIn`.
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'NotFoundError'))
  const packets: Bytes[] = []
  const settings = { microphone: plain, gate: automatic, warnsOfSilence: true }
  const talking = new Talking(speakers, settings, (packet) => packets.push(packet))
  ends.push(
    () => talking.stop(),
    () => tone.stop(),
  )
  await expect(talking.open()).rejects.toThrow('no microphone found')
  expect(talking.problem).toBe('no microphone found')
  // Nothing calls `open` a second time: packets can only come if `talking` reacts to this event by
  // itself.
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
  await expect.poll(() => packets.length).toBeGreaterThan(0)
  expect(talking.problem).toBe('')
})

test('a recording is as long as it took, and plays from where somebody wants, as fast as they want', async () => {
  const tone = new Tone(700)
  ends.push(() => tone.stop())
  const recording = new Recording(tone.track)
  await expect.poll(() => recording.status.elapsedMs).toBeGreaterThan(1500)
  // Read before `finish`, while the recording goes on, so the final duration can't be shorter than
  // this.
  const { elapsedMs, levels } = recording.status
  expect(levels.length).toBeGreaterThan(12)
  const recorded = await recording.finish()
  expect(recording.status.active).toBe(false)
  expect(recorded?.durationMs).toBeGreaterThanOrEqual(elapsedMs)
  expect(recorded?.levels.at(-2)).toBeGreaterThan(128)

  const { speakers, heard } = openSpeakers()
  const playback = new SoundPlayer(() => speakers)
  ends.push(() => playback.stop())
  // More than 1500 ms were recorded, so starting at 1000 leaves a short rest, and the end comes
  // soon.
  await playback.play('a/b/c', async () => recorded?.audio ?? new Uint8Array(), 1000, 1.5)
  const { status } = playback
  expect(status).toMatchObject({ clipKey: 'a/b/c', playing: true, speed: 1.5 })
  expect(status?.positionMs).toBeGreaterThanOrEqual(1000)
  expect(Math.abs((status?.durationMs ?? 0) - (recorded?.durationMs ?? 0))).toBeLessThan(200)
  await expect.poll(() => playback.status?.ended).toBe(true)
  // Starts the finished clip again from the beginning. At a quarter of the speed, 1500 ms of sound
  // last 6 seconds, which leaves time to catch it playing.
  playback.seek(0)
  playback.speed(0.25)
  playback.pause(false)
  await expect.poll(() => playback.status?.playing).toBe(true)
  await expect.poll(heard).toBeGreaterThan(0)
  // Nine zero bytes aren't a sound file. The failed attempt must also remove the clip that was
  // playing before, so no status is left.
  await expect(playback.play('d', async () => new Uint8Array(9), 0, 1)).rejects.toThrow("can't be played here")
  expect(playback.status).toBeUndefined()
})

test('a recording that is too short is dropped', async () => {
  const tone = new Tone(700)
  ends.push(() => tone.stop())
  // `finish` is called right after the start, before any useful length of sound can have been
  // recorded.
  expect(await new Recording(tone.track).finish()).toBeUndefined()
})
