/** For tests of sound: tones and noise to use as a microphone, and a function that measures the strongest tone. */

/** Plays a tone until it is stopped; silent with a frequency of 0. */
export class Tone {
  readonly #context = new AudioContext({ sampleRate: 48_000 })
  readonly #oscillator = this.#context.createOscillator()
  readonly #loudness = new GainNode(this.#context, { gain: 0.3 })
  readonly #out = new MediaStreamAudioDestinationNode(this.#context, { channelCount: 1 })

  constructor(hertz: number) {
    this.#oscillator.frequency.value = hertz
    this.#oscillator.connect(this.#loudness).connect(this.#out)
    this.#oscillator.start()
  }

  set hertz(hertz: number) {
    this.#oscillator.frequency.value = hertz
  }

  set loudness(loudness: number) {
    this.#loudness.gain.value = loudness
  }

  /** How much was played. On a busy machine that is less than the time that has passed. */
  get playedMs() {
    return this.#context.currentTime * 1000
  }

  get stream() {
    return this.#out.stream
  }

  get track() {
    const [track] = this.#out.stream.getAudioTracks()
    if (!track) throw new Error('a tone has a track')
    return track
  }

  stop() {
    return this.#context.close()
  }
}

/** Low noise, like that of a fan. */
export class Noise {
  readonly #context = new AudioContext({ sampleRate: 48_000 })
  readonly #out = new MediaStreamAudioDestinationNode(this.#context, { channelCount: 1 })

  constructor() {
    const buffer = new AudioBuffer({ length: 48_000, sampleRate: 48_000 })
    buffer.copyToChannel(
      Float32Array.from({ length: buffer.length }, () => (Math.random() - 0.5) / 4),
      0,
    )
    const source = new AudioBufferSourceNode(this.#context, { buffer, loop: true })
    source.connect(new BiquadFilterNode(this.#context, { frequency: 800 })).connect(this.#out)
    source.start()
  }

  get stream() {
    return this.#out.stream
  }

  stop() {
    return this.#context.close()
  }
}

/** Returns a function that measures the strongest tone at an audio node, in hertz; 0 in silence. */
export const toneMeterAt = (node: AudioNode) => {
  // with smoothing, it would still find the previous tone
  const analyser = new AnalyserNode(node.context, { fftSize: 4096, smoothingTimeConstant: 0 })
  node.connect(analyser)
  const strengths = new Float32Array(analyser.frequencyBinCount)
  return () => {
    analyser.getFloatFrequencyData(strengths)
    const strongest = strengths.reduce((best, strength, i) => (strength > (strengths[best] ?? 0) ? i : best), 0)
    const step = node.context.sampleRate / analyser.fftSize
    return (strengths[strongest] ?? Number.NEGATIVE_INFINITY) > -70 ? Math.round(strongest * step) : 0
  }
}
