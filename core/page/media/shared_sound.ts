/** The sound that goes with the person's shared screen, at the volume that they chose for it. */
import { Owner } from '../../../src/platform/owner'
import { decibelsOf } from './loudness'

/**
 * Splits the source in two. One way leads through the gain to `#out`, whose track stays the same
 * when the source is replaced; the other leads to the analyser, which only measures.
 */
export class SharedSound extends Owner {
  readonly #out: MediaStreamAudioDestinationNode
  readonly #analyser: AnalyserNode
  readonly #samples: Float32Array<ArrayBuffer>
  readonly #gain: GainNode
  #source: { readonly node: AudioNode; readonly track: MediaStreamTrack } | undefined
  #volume = 1
  #muted = false

  constructor(private readonly context: AudioContext) {
    super()
    this.#out = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
    this.#analyser = new AnalyserNode(context, { fftSize: 2048 })
    this.#samples = new Float32Array(this.#analyser.fftSize)
    this.#gain = context.createGain()
    this.#gain.connect(this.#out)
    this.own(() => this.#stop())
  }

  get track() {
    const [track] = this.#out.stream.getAudioTracks()
    if (!track) throw new Error('a stream has no sound')
    return track
  }

  get isPlaying() {
    return this.#source !== undefined
  }

  /** What the mixer of the stream shows. */
  get view() {
    this.#analyser.getFloatTimeDomainData(this.#samples)
    // The level is taken before the gain, so it still moves while the sound is muted or turned
    // down.
    return { levelDb: decibelsOf(this.#samples), volume: this.#volume, muted: this.#muted }
  }

  /** Replaces the sound; without a track there is silence. */
  play(track: MediaStreamTrack | undefined) {
    this.#stop()
    if (!track) return
    // A track that is passed in belongs to this object. After the end the clean-up has already
    // run, so a late track has to be stopped here.
    if (this.ended) return track.stop()
    const node = this.context.createMediaStreamSource(new MediaStream([track]))
    node.connect(this.#analyser)
    node.connect(this.#gain)
    this.#source = { node, track }
  }

  set(volume: number, muted: boolean) {
    // Kept from 0 to 1, so 1.5 becomes 1. Muting only sets the gain to 0, and `#volume` still
    // holds the chosen value for `view`.
    this.#volume = Math.min(1, Math.max(0, volume))
    this.#muted = muted
    this.#gain.gain.value = muted ? 0 : this.#volume
  }

  #stop() {
    this.#source?.node.disconnect()
    this.#source?.track.stop()
    this.#source = undefined
  }
}
