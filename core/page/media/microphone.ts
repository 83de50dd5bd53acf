/** A person's microphone, filtered as they chose. What comes out is one track, whichever device the sound is from. */
import { CoreError } from '../../../src/core_bridge/native_core'
import type { noiseFilter } from './noise_filter'
import { deviceIdOf } from './speakers'

export interface MicrophoneSettings {
  /** The device's name; empty for the system's own choice. */
  readonly device: string
  /** 1 as it comes, 2 at most. */
  readonly volume: number
  /** "standard" is the browser's own way, "strong" leaves nothing but speech. */
  readonly noise: 'off' | 'standard' | 'strong'
  readonly echoCancellation: boolean
  readonly autoGain: boolean
}

const soundOf = (stream: MediaStream) => {
  const [track] = stream.getAudioTracks()
  if (!track) throw new CoreError('no microphone found')
  return track
}

const problemOf = (error: unknown) =>
  new CoreError(
    error instanceof DOMException && error.name === 'NotFoundError'
      ? 'no microphone found'
      : "the microphone can't be opened",
  )

type NoiseFilter = Awaited<ReturnType<typeof noiseFilter>>

/** The browser keeps a filter, and all that belongs to it, until it has run once more and found that it is over. */
const runOut = (filter: NoiseFilter) => {
  filter.disconnect()
  filter.destroy()
  // nothing comes in, so nothing is heard of it
  filter.connect(filter.context.destination)
  setTimeout(() => filter.disconnect(), 1000)
}

/** Microphones that work are never quite silent. */
const silenceMs = 5000

interface Source {
  readonly stream: MediaStream
  readonly node: AudioNode
  readonly filter: NoiseFilter | undefined
}

export class Microphone {
  readonly #gain: GainNode
  readonly #out: MediaStreamAudioDestinationNode
  readonly #input: AnalyserNode
  readonly #samples: Float32Array<ArrayBuffer>
  #source: Source | undefined
  #soundAt = performance.now()
  /** The last wish counts, however long each takes to come true. */
  #wishes = 0

  constructor(
    private readonly context: AudioContext,
    /** The sound is gone, and no other microphone could take over. */
    private readonly onLost: (error: unknown) => void,
  ) {
    this.#gain = context.createGain()
    this.#out = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
    this.#gain.connect(this.#out)
    this.#input = new AnalyserNode(context, { fftSize: 1024 })
    this.#samples = new Float32Array(this.#input.fftSize)
  }

  get track() {
    return soundOf(this.#out.stream)
  }

  /** The device from which the sound is; empty when there is none. */
  get device() {
    return this.#source ? soundOf(this.#source.stream).label : ''
  }

  /** Nothing at all comes in: it is switched off, or not plugged in well. Known to whoever asks again and again. */
  get isDead() {
    this.#input.getFloatTimeDomainData(this.#samples)
    const now = performance.now()
    if (this.#samples.some((sample) => sample !== 0)) this.#soundAt = now
    return this.#source !== undefined && now - this.#soundAt > silenceMs
  }

  /** Opens the device, or opens it in another way. Until then the sound goes on as it was. */
  async use(settings: MicrophoneSettings) {
    const wish = ++this.#wishes
    const source = await this.#open(settings)
    if (wish !== this.#wishes) return this.#end(source)
    this.#end(this.#source)
    this.#source = source
    this.#soundAt = performance.now()
    source.node.connect(this.#input)
    this.#gain.gain.value = settings.volume
    const last = source.filter ?? source.node
    last.connect(this.#gain)
    // unplugged: another one takes over
    soundOf(source.stream).onended = () => this.use({ ...settings, device: '' }).catch(this.onLost)
  }

  close() {
    this.#wishes++
    this.#end(this.#source)
    this.#source = undefined
    this.#gain.disconnect()
    this.track.stop()
  }

  async #open({ device, noise, echoCancellation, autoGain }: MicrophoneSettings): Promise<Source> {
    const deviceId = await deviceIdOf('audioinput', device)
    const audio = {
      ...(deviceId && { deviceId }),
      channelCount: 1,
      noiseSuppression: noise === 'standard',
      echoCancellation,
      autoGainControl: autoGain,
    }
    // what may fail comes first: nobody would close the microphone
    const filter = noise === 'strong' ? await this.#openFilter() : undefined
    const stream = await navigator.mediaDevices.getUserMedia({ audio }).catch((error) => {
      if (filter) runOut(filter)
      throw problemOf(error)
    })
    const node = this.context.createMediaStreamSource(stream)
    if (filter) node.connect(filter)
    return { stream, node, filter }
  }

  async #openFilter() {
    const filters = await import('./noise_filter')
    return filters.noiseFilter(this.context)
  }

  #end(source: Source | undefined) {
    if (!source) return
    const track = soundOf(source.stream)
    track.onended = null
    track.stop()
    source.node.disconnect()
    if (source.filter) runOut(source.filter)
  }
}
