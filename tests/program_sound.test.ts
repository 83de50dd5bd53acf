import { type ChildProcess, spawn } from 'node:child_process'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ownWindowMark, playingPrograms } from '../host/playing_programs'
import { Recordings } from '../host/program_sound'
import { canRun, openSoundSystem } from './machine'

const samplesASecond = 48_000
const secondsPlayed = 60
const players: ChildProcess[] = []

/** Starts a program that plays a tone. */
const play = (name: string, frequency: number, environment: Record<string, string> = {}) => {
  const sound = new Int16Array(samplesASecond * secondsPlayed)
  for (let i = 0; i < sound.length; i++) sound[i] = 8000 * Math.sin((2 * Math.PI * frequency * i) / samplesASecond)
  const format = ['--playback', '--raw', '--format=s16le', '--rate=48000', '--channels=1', '--latency-msec=50']
  const player = spawn('pacat', [...format, `--client-name=${name}`], {
    env: { ...process.env, ...environment },
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  player.stdin.on('error', () => {}) // the program is killed while it plays
  player.stdin.end(new Uint8Array(sound.buffer))
  players.push(player)
}

/** How loud a tone is in a stereo recording. */
const loudness = (sound: Int16Array, frequency: number) => {
  let [sine, cosine] = [0, 0]
  // the left channel only: every other sample
  for (let i = 0; i < sound.length; i += 2) {
    const angle = (2 * Math.PI * frequency * (i / 2)) / samplesASecond
    sine += (sound[i] ?? 0) * Math.sin(angle)
    cosine += (sound[i] ?? 0) * Math.cos(angle)
  }
  return (4 * Math.hypot(sine, cosine)) / sound.length
}

const canPlay = canRun('pulseaudio', 'pactl', 'parec')
const recordings = new Recordings()
let closeSoundSystem = async () => {}

beforeAll(async () => {
  if (!canPlay) return
  const { environment, close } = await openSoundSystem()
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value)
  closeSoundSystem = close
})

afterEach(() => {
  for (const player of players.splice(0)) player.kill()
})

afterAll(async () => {
  vi.unstubAllEnvs()
  await closeSoundSystem()
})

test.runIf(canPlay)('the sound of one program, or of all but Velwyn, can be recorded', async () => {
  play('Music', 440)
  play('Film', 1000)
  play('Velwyn', 2500, ownWindowMark)
  await expect.poll(async () => (await playingPrograms())?.map(({ name }) => name).sort()).toEqual(['Film', 'Music'])
  const film = (await playingPrograms())?.find(({ name }) => name === 'Film')
  const pageGone = new AbortController()

  /** Records a program, or all but Velwyn, until exactly the expected tones are heard. */
  const expectTones = async (programId: number | undefined, expected: readonly number[]) => {
    const recording = (await recordings.begin(programId, pageGone.signal)) ?? 0
    await expect
      .poll(async () => {
        const pieces: Uint8Array[] = []
        while (pieces.length < 25) pieces.push(...(await recordings.take(recording, pageGone.signal)))
        const sound = new Int16Array(Uint8Array.from(Buffer.concat(pieces)).buffer)
        return [440, 1000, 2500].filter((frequency) => loudness(sound, frequency) > 2000)
      })
      .toEqual(expected)
    recordings.end(recording)
  }
  await expectTones(undefined, [440, 1000])
  await expectTones(film?.programId, [1000])
  pageGone.abort()
})

test('without a sound system the list of playing programs is undefined', async () => {
  vi.stubEnv('PULSE_SERVER', 'unix:/nowhere')
  expect(await playingPrograms()).toBeUndefined()
  expect(await recordings.begin(undefined, new AbortController().signal)).toBeUndefined()
})
