/** The two longer sounds, the ring of a call and the speaker test, made from a handful of struck notes each. */

const [c5, e5, g5, c6] = [523.3, 659.3, 784, 1046.5]

const ringNotes = [e5, g5, c6, g5, e5, g5, c6]
const ringEveryMilliseconds = 3000

/** A soft mallet: a tone with a little of its octaves, at once there and fading. */
const strike = (context: AudioContext, hertz: number, after: number, seconds: number, volume: number) =>
  new Promise<void>((resolve) => {
    const start = context.currentTime + after
    const tone = context.createOscillator()
    tone.setPeriodicWave(context.createPeriodicWave([0, 0, 0, 0, 0], [0, 1, 0.22, 0, 0.06]))
    tone.frequency.value = hertz
    const loudness = context.createGain()
    loudness.gain.setValueAtTime(0, start)
    loudness.gain.linearRampToValueAtTime(0.3 * volume, start + 0.006)
    loudness.gain.setTargetAtTime(0, start + 0.006, seconds / 5)
    tone.connect(loudness).connect(context.destination)
    tone.onended = () => resolve()
    tone.start(start)
    tone.stop(start + seconds)
  })

/** The ring of a call that comes in, until it is answered. */
export class Ring {
  #context: AudioContext | undefined
  #timer: ReturnType<typeof setInterval> | undefined

  async start(volume: number) {
    if (this.#context) return
    const context = new AudioContext()
    this.#context = context
    // it waits while the browser allows no sound; the call may be over by then
    await context.resume()
    if (this.#context !== context) return
    const once = () => {
      for (const [i, hertz] of ringNotes.entries()) strike(context, hertz, i * 0.14, 0.7, volume)
    }
    once()
    this.#timer = setInterval(once, ringEveryMilliseconds)
  }

  stop() {
    clearInterval(this.#timer)
    this.#context?.close()
    this.#context = undefined
  }
}

/** Lets the person hear whether their speakers work; ends with the sound. */
export const testSpeakers = async () => {
  const context = new AudioContext()
  await context.resume()
  await Promise.all([c5, e5, g5, c6].map((hertz, i) => strike(context, hertz, i * 0.22, 0.9, 1)))
  await context.close()
}
