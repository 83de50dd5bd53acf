/** Plays recordings and sound files, one at a time. */
import { CoreError } from '../../../src/core_bridge/native_core'
import type { Speakers } from './speakers'

const load = (content: Uint8Array) =>
  new Promise<HTMLAudioElement>((resolve, reject) => {
    const sound = new Audio(URL.createObjectURL(new Blob([new Uint8Array(content)])))
    sound.onloadedmetadata = () => resolve(sound)
    sound.onerror = () => {
      URL.revokeObjectURL(sound.src)
      reject(new CoreError("This sound file can't be played here."))
    }
  })

/** If the sound is stopped before it has begun, that isn't an error. */
const begin = (sound: HTMLAudioElement) =>
  sound.play().catch((error: DOMException) => {
    if (error.name !== 'AbortError') throw new CoreError("This sound file can't be played here.")
  })

const lengthMs = ({ duration }: HTMLAudioElement) =>
  Number.isFinite(duration) ? Math.round(duration * 1000) : undefined

/** Undefined if the file doesn't contain its length. */
export const soundFileLengthMs = async (content: Uint8Array) => {
  const sound = await load(content)
  URL.revokeObjectURL(sound.src)
  return lengthMs(sound)
}

export class SoundPlayer {
  #clip: { readonly key: string; readonly sound: HTMLAudioElement; readonly release?: () => void } | undefined
  /** Counts the calls of `play` and `stop`: only the last one counts, however long a sound takes to load. */
  #calls = 0

  constructor(private readonly speakers: () => Speakers | undefined) {}

  get status() {
    if (!this.#clip) return undefined
    const { key, sound } = this.#clip
    return {
      clipKey: key,
      playing: !sound.paused && !sound.ended,
      ended: sound.ended,
      positionMs: Math.round(sound.currentTime * 1000),
      durationMs: lengthMs(sound) ?? 0,
      speed: sound.playbackRate,
    }
  }

  async play(key: string, content: () => Promise<Uint8Array>, fromMs: number, speed: number) {
    this.stop()
    const call = this.#calls
    const sound = await load(await content())
    sound.currentTime = fromMs / 1000
    sound.playbackRate = speed
    if (call !== this.#calls) return URL.revokeObjectURL(sound.src)
    const speakers = this.speakers()
    // from now on the sound goes only to these speakers, and has their volume
    if (speakers) speakers.context.createMediaElementSource(sound).connect(speakers.input)
    this.#clip = { key, sound, release: speakers?.use() }
    await begin(sound)
  }

  pause(isPaused: boolean) {
    if (isPaused) this.#clip?.sound.pause()
    else if (this.#clip) void begin(this.#clip.sound)
  }

  seek(positionMs: number) {
    if (this.#clip) this.#clip.sound.currentTime = positionMs / 1000
  }

  speed(speed: number) {
    if (this.#clip) this.#clip.sound.playbackRate = speed
  }

  stop() {
    this.#calls++
    const { sound, release } = this.#clip ?? {}
    this.#clip = undefined
    if (!sound) return
    release?.()
    sound.pause()
    URL.revokeObjectURL(sound.src)
  }
}
