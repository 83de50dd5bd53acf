/** Finds out which tones come from a person's speakers. The person has to be started with `withCoreAccess`. */
import type { WindowPerson } from './people'

/** Call this before the person hears anything. Returns a function that lists the tones they hear at the moment, in hertz. */
export const listenForTones = async ({ page }: WindowPerson) => {
  await page.evaluate(() => {
    // the application's own sounds contain tones too
    velwyn.core.setSoundCues({ cues: [], volume: 0 })
    const size = 4096
    const analysers: AnalyserNode[] = []
    const { connect } = AudioNode.prototype
    AudioNode.prototype.connect = function (this: AudioNode, ...args: unknown[]) {
      if (args[0] instanceof AudioDestinationNode) {
        const analyser = new AnalyserNode(this.context, { fftSize: size, smoothingTimeConstant: 0 })
        Reflect.apply(connect, this, [analyser])
        analysers.push(analyser)
      }
      return Reflect.apply(connect, this, args)
    } as typeof connect
    const tonesAt = (analyser: AnalyserNode) => {
      const strengths = new Float32Array(analyser.frequencyBinCount)
      analyser.getFloatFrequencyData(strengths)
      const strengthOf = (hertz: number) => {
        const at = Math.round((hertz * size) / analyser.context.sampleRate)
        return Math.max(...strengths.subarray(at - 1, at + 2))
      }
      const tones = Array.from({ length: 40 }, (_, i) => (i + 3) * 100)
      // in decibels: weaker tones are artefacts of the audio encoding
      const weakest = Math.max(-70, Math.max(...strengths) - 25)
      return tones.filter((hertz) => strengthOf(hertz) > weakest)
    }
    Object.assign(globalThis, { heard: () => analysers.flatMap(tonesAt) })
  })
  return () => page.evaluate(() => (globalThis as unknown as { heard(): number[] }).heard())
}

/** Replaces a person's microphone by a tone. Returns a function that lists the tones they hear at the moment. */
export const speakTone = async (person: WindowPerson, hertz: number) => {
  await person.page.evaluate(async (hertz) => {
    // the other profiles filter out everything but speech
    const settings = { ...(await velwyn.core.voiceSettings()), profile: 'studio' as const }
    await velwyn.core.setVoiceSettings({ settings })
    const context = new AudioContext({ sampleRate: 48_000 })
    const loudness = new GainNode(context, { gain: 0.3 })
    const out = new MediaStreamAudioDestinationNode(context)
    const oscillator = new OscillatorNode(context, { frequency: hertz })
    oscillator.connect(loudness).connect(out)
    oscillator.start()
    navigator.mediaDevices.getUserMedia = async () => out.stream.clone()
  }, hertz)
  return listenForTones(person)
}
