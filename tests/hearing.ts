/** What comes out of somebody's speakers, as the tones in it. They were started `looking`. */
import type { WindowPerson } from './people'

/** From now on the answer tells the tones that the person hears, in hundreds of hertz; before they first hear anything. */
export const listenIn = async ({ page }: WindowPerson) => {
  await page.evaluate(() => {
    // the program's own short sounds have tones too
    velwyn.core.setSoundCues({ cues: [], volume: 0 })
    const size = 4096
    const analysers: AnalyserNode[] = []
    const { connect } = AudioNode.prototype
    AudioNode.prototype.connect = function (this: AudioNode, ...way: unknown[]) {
      if (way[0] instanceof AudioDestinationNode) {
        const analyser = new AnalyserNode(this.context, { fftSize: size, smoothingTimeConstant: 0 })
        Reflect.apply(connect, this, [analyser])
        analysers.push(analyser)
      }
      return Reflect.apply(connect, this, way)
    } as typeof connect
    const tonesAt = (analyser: AnalyserNode) => {
      const strengths = new Float32Array(analyser.frequencyBinCount)
      analyser.getFloatFrequencyData(strengths)
      const strengthOf = (hertz: number) => {
        const at = Math.round((hertz * size) / analyser.context.sampleRate)
        return Math.max(...strengths.subarray(at - 1, at + 2))
      }
      const tones = Array.from({ length: 40 }, (_, i) => (i + 3) * 100)
      // what is much weaker than the rest comes of the encoding
      const weakest = Math.max(-70, Math.max(...strengths) - 25)
      return tones.filter((hertz) => strengthOf(hertz) > weakest)
    }
    Object.assign(globalThis, { heard: () => analysers.flatMap(tonesAt) })
  })
  return () => page.evaluate(() => (globalThis as unknown as { heard(): number[] }).heard())
}

/** Gives somebody a tone instead of a microphone, and answers which tones they hear now. */
export const tuneIn = async (person: WindowPerson, hertz: number) => {
  await person.page.evaluate(async (hertz) => {
    // a filter that knows speech lets no tone pass
    const settings = { ...(await velwyn.core.voiceSettings()), profile: 'studio' as const }
    await velwyn.core.setVoiceSettings({ settings })
    const own = new AudioContext({ sampleRate: 48_000 })
    const loudness = new GainNode(own, { gain: 0.3 })
    const out = new MediaStreamAudioDestinationNode(own)
    const oscillator = new OscillatorNode(own, { frequency: hertz })
    oscillator.connect(loudness).connect(out)
    oscillator.start()
    navigator.mediaDevices.getUserMedia = async () => out.stream.clone()
  }, hertz)
  return listenIn(person)
}
