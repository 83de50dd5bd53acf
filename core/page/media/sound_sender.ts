/** Encodes the sound of a track into Opus packets of 20 ms, and sends those in which somebody speaks. */
import type { Bytes } from '../../model/keys'
import { decibelsOfAudio } from './loudness'
import type { VoiceGate } from './voice_gate'

/** The last 60 ms before speech are sent too. Otherwise the first syllable is cut off. */
const packetsBefore = 3

/**
 * At this rate a packet has 109 bytes, and 120 with the tags for seven hearers (`sealed_stream.ts`). So in a call of eight, a
 * voice with all its headers still fits through a line of 100 kbit/s.
 */
const bitsASecond = 43_500

/** The length of a packet in microseconds, in which WebCodecs counts. */
export const packetUs = 20_000

export const soundFormat = { codec: 'opus', sampleRate: 48_000, numberOfChannels: 1 } as const

export class SoundSender {
  readonly #encoder: AudioEncoder
  readonly #reader: ReadableStreamDefaultReader<AudioData>
  /** The latest packets from before somebody speaks. */
  #beforeSpeech: Bytes[] = []

  constructor(
    track: MediaStreamAudioTrack,
    private readonly gate: VoiceGate,
    private readonly send: (packet: Bytes) => void,
    onFault: (error: unknown) => void,
  ) {
    this.#encoder = new AudioEncoder({ output: (chunk) => this.#encoded(chunk), error: onFault })
    this.#encoder.configure({ ...soundFormat, bitrate: bitsASecond, opus: { frameDuration: packetUs } })
    this.#reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
    this.#run().catch(onFault)
  }

  stop() {
    void this.#reader.cancel()
    if (this.#encoder.state !== 'closed') this.#encoder.close()
  }

  async #run() {
    for (;;) {
      const { value: audio } = await this.#reader.read()
      if (!audio) return
      this.gate.hear(decibelsOfAudio(audio), audio.duration / 1000)
      if (this.#encoder.state === 'configured') this.#encoder.encode(audio)
      audio.close()
    }
  }

  #encoded(chunk: EncodedAudioChunk) {
    const packet = new Uint8Array(chunk.byteLength)
    chunk.copyTo(packet)
    this.#beforeSpeech.push(packet)
    if (this.gate.isOpen) {
      for (const earlier of this.#beforeSpeech) this.send(earlier)
      this.#beforeSpeech = []
    }
    // with push to talk, what was said before the key was pressed stays private
    else if (!this.gate.sendsSoundBeforeSpeech) this.#beforeSpeech = []
    else if (this.#beforeSpeech.length > packetsBefore) this.#beforeSpeech.shift()
  }
}
