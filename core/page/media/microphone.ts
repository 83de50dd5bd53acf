/**
 * The person's microphone, with the filters that they chose. Its sound always comes from the same track, even if the device
 * changes.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import type { noiseFilter } from './noise_filter'
import { deviceIdOf } from './speakers'

export interface MicrophoneSettings {
  /** The device's name; empty for the system's default. */
  readonly device: string
  /** 1 leaves the sound as it is, 2 is the maximum. */
  readonly volume: number
  /** "standard" is the browser's own filter, "strong" removes everything but speech. */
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

/** Ends a filter. The browser frees its memory only after it has run once more and noticed that it is over. */
const endFilter = (filter: NoiseFilter) => {
  filter.disconnect()
  filter.destroy()
  // let it run once more: without an input it is silent
  filter.connect(filter.context.destination)
  setTimeout(() => filter.disconnect(), 1000)
}

/** If the sound is completely silent for this long, the microphone isn't working. Others always have a little noise. */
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
  /** Counts the calls of `use`: the last one decides, however long each takes. */
  #calls = 0

  constructor(
    private readonly context: AudioContext,
    /** Called when the device is gone, and no other microphone could be opened. */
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

  /** The name of the open device; empty if there is none. */
  get device() {
    return this.#source ? soundOf(this.#source.stream).label : ''
  }

  /**
   * The microphone is open but completely silent: it is switched off, or not plugged in properly. Has to be read regularly,
   * because each reading checks only the present moment.
   */
  get hasNoSignal() {
    this.#input.getFloatTimeDomainData(this.#samples)
    const now = performance.now()
    if (this.#samples.some((sample) => sample !== 0)) this.#soundAt = now
    return this.#source !== undefined && now - this.#soundAt > silenceMs
  }

  /** Opens a device with these settings. Until it is open, the sound continues as before. */
  async use(settings: MicrophoneSettings) {
    const call = ++this.#calls
    const source = await this.#open(settings)
    if (call !== this.#calls) return this.#end(source)
    this.#end(this.#source)
    this.#source = source
    this.#soundAt = performance.now()
    source.node.connect(this.#input)
    this.#gain.gain.value = settings.volume
    const last = source.filter ?? source.node
    last.connect(this.#gain)
    // the device was unplugged: use the system's default
    soundOf(source.stream).onended = () => this.use({ ...settings, device: '' }).catch(this.onLost)
  }

  close() {
    this.#calls++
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
    // the filter first, because nothing would close the microphone if the filter failed after it
    const filter = noise === 'strong' ? await this.#openFilter() : undefined
    const stream = await navigator.mediaDevices.getUserMedia({ audio }).catch((error) => {
      if (filter) endFilter(filter)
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
    if (source.filter) endFilter(source.filter)
  }
}
