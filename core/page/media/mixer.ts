/** Mixes the sound of a stream into one track: what the device plays and the person's voice, each with its own volume. */
import type { MixerRowView } from '../../../src/core_bridge/core'
import { Owner } from '../../../src/platform/owner'
import { decibelsOf } from './loudness'

class Row {
  readonly analyser: AnalyserNode
  readonly #source: AudioNode
  readonly #gate: GainNode
  readonly #gain: GainNode
  readonly #samples: Float32Array<ArrayBuffer>
  volume = 1
  muted = false

  constructor(
    context: AudioContext,
    readonly track: MediaStreamTrack,
    out: AudioNode,
  ) {
    this.#source = context.createMediaStreamSource(new MediaStream([track]))
    this.#gate = context.createGain()
    this.analyser = new AnalyserNode(context, { fftSize: 2048 })
    this.#samples = new Float32Array(this.analyser.fftSize)
    this.#gain = context.createGain()
    this.#source.connect(this.#gate).connect(this.analyser)
    this.#gate.connect(this.#gain).connect(out)
  }

  get levelDb() {
    this.analyser.getFloatTimeDomainData(this.#samples)
    return decibelsOf(this.#samples)
  }

  /** While the person isn't heard in the call, their voice is silent in the stream too. */
  set isOpen(isOpen: boolean) {
    this.#gate.gain.value = isOpen ? 1 : 0
  }

  apply() {
    this.#gain.gain.value = this.muted ? 0 : this.volume
  }

  end() {
    this.#source.disconnect()
    this.#gate.disconnect()
    this.#gain.disconnect()
  }
}

const gateEveryMs = 20

export class Mixer extends Owner {
  readonly #out: MediaStreamAudioDestinationNode
  readonly #rows = new Map<string, Row>()
  /** The volume of each sound, also of removed ones, which may come back. */
  readonly #wishes = new Map<string, { readonly volume: number; readonly muted: boolean }>()

  constructor(
    private readonly context: AudioContext,
    /** Whether the person is heard in the call at this moment. */
    private readonly isHeard: () => boolean,
  ) {
    super()
    this.#out = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
    this.every(gateEveryMs, () => {
      const voice = this.#rows.get('mic')
      if (voice) voice.isOpen = this.isHeard()
    })
    this.own(() => {
      for (const id of [...this.#rows.keys()]) this.put(id, undefined)
    })
  }

  get track() {
    const [track] = this.#out.stream.getAudioTracks()
    if (!track) throw new Error('the mixer gives no sound')
    return track
  }

  /** Adds or replaces a sound; without a track, removes it. */
  put(id: string, track: MediaStreamTrack | undefined) {
    const before = this.#rows.get(id)
    before?.end()
    // the call still uses the microphone
    if (id !== 'mic') before?.track.stop()
    this.#rows.delete(id)
    if (!track || this.ended) return
    const row = new Row(this.context, track, this.#out)
    this.#rows.set(id, row)
    Object.assign(row, this.#wishes.get(id))
    if (id === 'mic') row.isOpen = this.isHeard()
    row.apply()
  }

  set(id: string, volume: number, muted: boolean) {
    const wish = { volume: Math.min(1, Math.max(0, volume)), muted }
    this.#wishes.set(id, wish)
    const row = this.#rows.get(id)
    if (row) Object.assign(row, wish).apply()
  }

  get rows(): readonly MixerRowView[] {
    return [...this.#rows].map(([rowId, { levelDb, volume, muted }]) => ({ rowId, levelDb, volume, muted }))
  }
}
