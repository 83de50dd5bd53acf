/** Records a voice message, and measures its length and how loud it is over time. */
import { CoreError, type Refusal } from '../../../src/core_bridge/native_core'
import { decibelsOfAudio, loudnessOf } from './loudness'

interface Recorded {
  readonly audio: Uint8Array
  readonly durationMs: number
  /** How loud it is over time, from 0 to 255. */
  readonly levels: Uint8Array
}

const longestMs = 5 * 60_000
/** Shorter recordings are dropped: the person has only touched the button. */
const shortestMs = 300
const levelEveryMs = 100
/** How many levels a message shows. */
const mostLevels = 100

/** Reduces a list of levels to `most` at most: each is the loudest of its part. */
const inFewer = (levels: readonly number[], most: number) => {
  const count = Math.min(levels.length, most)
  return Uint8Array.from({ length: count }, (_, i) => {
    const part = levels.slice(Math.floor((i * levels.length) / count), Math.floor(((i + 1) * levels.length) / count))
    return Math.round(Math.max(...part) * 255)
  })
}

export class Recording {
  readonly #recorder: MediaRecorder
  readonly #reader: ReadableStreamDefaultReader<AudioData>
  readonly #levels: number[] = []
  #elapsedMs = 0
  #level = 0
  #error: Refusal | undefined

  constructor(track: MediaStreamAudioTrack) {
    this.#recorder = new MediaRecorder(new MediaStream([track]), {
      mimeType: 'audio/webm;codecs=opus',
      audioBitsPerSecond: 48_000,
    })
    this.#recorder.onerror = () => this.fail("the microphone can't be opened")
    this.#reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
    this.#recorder.start()
    this.#measure().catch(() => this.fail("the microphone can't be opened"))
  }

  get status() {
    const { state } = this.#recorder
    return {
      // a failed recording counts until the screen has seen the error and cancels it
      active: state !== 'inactive' || this.#error !== undefined,
      elapsedMs: Math.round(this.#elapsedMs),
      levels: this.#levels,
      level: this.#level,
      error: this.#error ?? '',
      done: this.#elapsedMs >= longestMs,
    }
  }

  fail(error: Refusal) {
    this.#error = error
  }

  /** Ends the recording. Undefined if it was too short. */
  async finish(): Promise<Recorded | undefined> {
    if (this.#error) throw new CoreError(this.#error)
    const audio = await new Promise<Blob>((resolve) => {
      this.#recorder.ondataavailable = ({ data }) => resolve(data)
      this.#end()
    })
    if (this.#elapsedMs < shortestMs) return undefined
    return {
      audio: new Uint8Array(await audio.arrayBuffer()),
      // the screen ends a recording that is `done`, but may notice it a little late
      durationMs: Math.round(Math.min(longestMs, this.#elapsedMs)),
      levels: inFewer(this.#levels, mostLevels),
    }
  }

  cancel() {
    this.#recorder.ondataavailable = null
    this.#end()
  }

  #end() {
    if (this.#recorder.state !== 'inactive') this.#recorder.stop()
    void this.#reader.cancel()
  }

  async #measure() {
    for (;;) {
      const { value: audio } = await this.#reader.read()
      if (!audio) return
      this.#level = loudnessOf(decibelsOfAudio(audio))
      this.#elapsedMs += audio.duration / 1000
      audio.close()
      const part = Math.floor(this.#elapsedMs / levelEveryMs)
      this.#levels[part] = Math.max(this.#level, this.#levels[part] ?? 0)
    }
  }
}
