/** Plays one person's voice: decodes their Opus packets, with the volume that the listener has chosen for them. */
import type { Bytes } from '../../model/keys'
import { decibelsOfAudio, loudnessOf } from './loudness'
import { packetUs, soundFormat } from './sound_sender'
import type { Speakers } from './speakers'

const levelEveryMs = 70
/** Without a packet for this long, the person is shown as silent. */
const silentAfterMs = 150
/** After a packet that can't be decoded, the person's packets are skipped for this long. */
const skipMs = 1000

export class Voice {
  readonly #generator = new MediaStreamTrackGenerator({ kind: 'audio' })
  readonly #writer = this.#generator.writable.getWriter()
  readonly #source: AudioNode
  readonly #gain: GainNode
  #decoder: AudioDecoder | undefined
  #skipsUntil = 0
  #timestamp = 0
  #level = 0
  #measuredAt = 0
  #heardAt = Number.NEGATIVE_INFINITY

  constructor(speakers: Speakers) {
    const { context } = speakers
    this.#gain = context.createGain()
    this.#source = context.createMediaStreamSource(new MediaStream([this.#generator]))
    this.#source.connect(this.#gain).connect(speakers.input)
  }

  /** 0 is silent, 1 leaves the sound as it is, 2 is the maximum. */
  set volume(volume: number) {
    this.#gain.gain.value = Math.min(2, Math.max(0, volume))
  }

  /** How loud the person speaks now, from 0 to 1, regardless of `volume`. */
  get level() {
    return performance.now() - this.#heardAt < silentAfterMs ? this.#level : 0
  }

  play(packet: Bytes) {
    const now = performance.now()
    if (now < this.#skipsUntil) return
    this.#decoder ??= this.#startDecoder()
    this.#decoder.decode(new EncodedAudioChunk({ type: 'key', timestamp: this.#timestamp, data: packet }))
    this.#timestamp += packetUs
  }

  close() {
    this.#decoder?.close()
    this.#decoder = undefined
    this.#skipsUntil = Number.POSITIVE_INFINITY
    this.#source.disconnect()
    this.#gain.disconnect()
    this.#generator.stop()
  }

  #startDecoder() {
    const decoder = new AudioDecoder({
      output: (audio) => this.#decoded(audio),
      error: () => {
        this.#decoder = undefined
        this.#skipsUntil = performance.now() + skipMs
      },
    })
    decoder.configure(soundFormat)
    return decoder
  }

  #decoded(audio: AudioData) {
    const now = performance.now()
    this.#heardAt = now
    if (now - this.#measuredAt >= levelEveryMs) {
      this.#measuredAt = now
      this.#level = loudnessOf(decibelsOfAudio(audio))
    }
    // the track may have ended
    this.#writer.write(audio).catch(() => audio.close())
  }
}
