/** The short sounds of the application, made from a few soft tones each. */

import type { Speakers } from '../../page/media/speakers'

/** Pitch in hertz, start and length in seconds. */
type Tone = readonly [pitch: number, at: number, length: number]

/**
 * Times count from the start of the cue, and tones may overlap: in join_other the second begins at
 * 0.09 while the first lasts until 0.12. The keys are the names that callers pass to play and
 * preview.
 */
const cues: Readonly<Record<string, readonly Tone[]>> = {
  join_other: [
    [523, 0, 0.12],
    [784, 0.09, 0.18],
  ],
  leave_other: [
    [784, 0, 0.12],
    [523, 0.09, 0.18],
  ],
  join_self: [
    [440, 0, 0.1],
    [587, 0.08, 0.1],
    [880, 0.16, 0.22],
  ],
  leave_self: [
    [880, 0, 0.1],
    [587, 0.08, 0.1],
    [440, 0.16, 0.22],
  ],
  mute: [[349, 0, 0.09]],
  connection: [
    [392, 0, 0.14],
    [392, 0.2, 0.14],
  ],
  stream: [
    [659, 0, 0.1],
    [988, 0.1, 0.2],
  ],
  viewer: [[988, 0, 0.08]],
  ptt: [[1175, 0, 0.05]],
  moved: [
    [523, 0, 0.08],
    [659, 0.08, 0.08],
    [523, 0.16, 0.14],
  ],
  message: [
    [880, 0, 0.1],
    [1319, 0.07, 0.2],
  ],
  mention: [
    [880, 0, 0.1],
    [1175, 0.08, 0.1],
    [1760, 0.16, 0.26],
  ],
  friend: [
    [659, 0, 0.12],
    [880, 0.1, 0.12],
    [1109, 0.2, 0.24],
  ],
  ring: [
    [659, 0, 0.3],
    [880, 0.25, 0.3],
    [659, 0.7, 0.3],
    [880, 0.95, 0.6],
  ],
}

/**
 * The peak of a single tone at volume 1. Overlapping tones add up, so this stays far below 1.
 */
const loudness = 0.12

/**
 * Until configure is called no cue is wanted, so play stays silent, while ring and preview already
 * sound.
 */
export class Cues {
  #wanted: ReadonlySet<string> = new Set()
  #volume = 1

  constructor(
    /** Returns undefined if sound isn't available. */
    private readonly speakers: () => Speakers | undefined,
  ) {}

  configure(wanted: readonly string[], volume: number) {
    this.#wanted = new Set(wanted)
    this.#volume = volume
  }

  /**
   * Doesn't wait for the end of the sound, so cues may overlap.
   */
  play(cue: string) {
    if (this.#wanted.has(cue)) this.preview(cue, this.#volume)
  }

  /** Rings once. Unlike the other sounds, this one can't be turned off. */
  ring() {
    this.preview('ring', this.#volume)
  }

  /** Resolves when the sound has ended. */
  async preview(cue: string, volume: number) {
    // At volume 0 the speakers aren't even asked for.
    const speakers = volume > 0 ? this.speakers() : undefined
    if (!speakers) return
    const { context, input } = speakers
    const tones = cues[cue] ?? []
    for (const [pitch, at, length] of tones) {
      // All tones are scheduled ahead on the audio clock, so that delays in the program don't
      // shift them against each other.
      const start = context.currentTime + at
      const tone = context.createOscillator()
      const swell = context.createGain()
      tone.type = 'triangle'
      tone.frequency.value = pitch
      // a sudden start would click
      swell.gain.setValueAtTime(0, start)
      swell.gain.linearRampToValueAtTime(loudness * volume, start + 0.01)
      // An exponential ramp can't end at 0, so it ends at a value too low to hear, just when the
      // tone stops.
      swell.gain.exponentialRampToValueAtTime(0.0001, start + length)
      tone.connect(swell).connect(input)
      tone.start(start)
      tone.stop(start + length)
    }
    // The end of the tone that finishes last: for ring that is 0.95 + 0.6, so 1.55 seconds. The 0
    // covers an unknown cue, which has no tones and would otherwise give minus infinity.
    const seconds = Math.max(0, ...tones.map(([, at, length]) => at + length))
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000))
  }
}
