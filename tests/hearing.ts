/** What somebody's window plays. */
import type { Person } from './people'

/** From now on the answer tells the strongest tone of each sound that the page takes in, in hundreds of hertz; 0 is silence. */
export const listenIn = async ({ page }: Person) => {
  await page.evaluate(() => {
    const analysers: AnalyserNode[] = []
    const listenTo = <T extends AudioNode>(source: T) => {
      const analyser = new AnalyserNode(source.context, { fftSize: 4096, smoothingTimeConstant: 0 })
      source.connect(analyser)
      analysers.push(analyser)
      return source
    }
    const hear = AudioContext.prototype.createMediaStreamSource
    AudioContext.prototype.createMediaStreamSource = function (stream) {
      return listenTo(hear.call(this, stream))
    }
    const play = AudioBufferSourceNode.prototype.start
    AudioBufferSourceNode.prototype.start = function () {
      play.call(listenTo(this))
    }
    const heard = () =>
      analysers.map((analyser) => {
        const strengths = new Float32Array(analyser.frequencyBinCount)
        analyser.getFloatFrequencyData(strengths)
        const strongest = strengths.indexOf(Math.max(...strengths))
        return (strengths[strongest] ?? -100) > -70 ? Math.round((strongest * 48_000) / 4096 / 100) * 100 : 0
      })
    Object.assign(globalThis, { heard })
  })
  return () => page.evaluate(() => (globalThis as unknown as { heard(): number[] }).heard())
}

/** Gives somebody a tone instead of a microphone, and answers which tones of others they hear now. */
export const tuneIn = async (person: Person, hertz: number) => {
  await person.page.evaluate((hertz) => {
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
