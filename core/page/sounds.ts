/**
 * The application's sounds: short cues for what happens, the ring of a call, the speaker test. There are no files; each is
 * a handful of struck notes.
 */
import * as core from '../../src/core_bridge/core'
import type { OperationTable } from '../../src/core_bridge/serve'

interface Note {
  /** Seconds after the sound's beginning. */
  readonly at: number
  readonly hertz: number
  /** Where the tone glides to. */
  readonly to?: number
  /** How long it takes to fade away. */
  readonly seconds: number
  /** 1 unless it is quieter than the others. */
  readonly loud?: number
}

const pitch = {
  c4: 261.6,
  e4: 329.6,
  g4: 392,
  a4: 440,
  c5: 523.3,
  e5: 659.3,
  g5: 784,
  a5: 880,
  c6: 1046.5,
  d6: 1174.7,
  e6: 1318.5,
} as const

/** Notes one after another, each `step` seconds after the last. */
const run = (step: number, seconds: number, ...hertz: readonly number[]): readonly Note[] =>
  hertz.map((tone, i) => ({ at: i * step, hertz: tone, seconds }))

/** What comes rises, what goes falls; what concerns the person has one note more than what concerns others. */
const cues: Readonly<Record<string, readonly Note[]>> = {
  join_other: run(0.09, 0.3, pitch.e5, pitch.a5),
  leave_other: run(0.09, 0.3, pitch.a5, pitch.e5),
  join_self: run(0.09, 0.4, pitch.c5, pitch.e5, pitch.g5),
  leave_self: run(0.09, 0.4, pitch.g5, pitch.e5, pitch.c5),
  mute: [{ at: 0, hertz: pitch.a4, to: pitch.e4, seconds: 0.12 }],
  connection: run(0.16, 0.25, pitch.c4, pitch.c4),
  stream: [
    { at: 0, hertz: pitch.g4, to: pitch.g5, seconds: 0.35 },
    { at: 0.18, hertz: pitch.d6, seconds: 0.4, loud: 0.6 },
  ],
  viewer: [{ at: 0, hertz: pitch.e6, seconds: 0.25, loud: 0.6 }],
  ptt: [{ at: 0, hertz: pitch.c6, to: pitch.c5, seconds: 0.04, loud: 0.7 }],
  moved: [
    { at: 0, hertz: pitch.c5, to: pitch.g5, seconds: 0.25 },
    { at: 0.16, hertz: pitch.g5, to: pitch.c5, seconds: 0.3 },
  ],
  message: run(0.07, 0.3, pitch.g5, pitch.d6),
  mention: run(0.08, 0.4, pitch.d6, pitch.g5, pitch.d6),
  friend: run(0.1, 0.5, pitch.c5, pitch.g5, pitch.e6),
}

const ring = run(0.14, 0.7, pitch.e5, pitch.g5, pitch.c6, pitch.g5, pitch.e5, pitch.g5, pitch.c6)
const ringEverySeconds = 3

const speakerTest = run(0.22, 0.9, pitch.c5, pitch.e5, pitch.g5, pitch.c6)

/** Leaves room for several sounds at once. */
const fullLoudness = 0.3

/** After this nobody would know any more what the sound was for. */
const latestMilliseconds = 500

class Speaker {
  #context: AudioContext | undefined
  #sounding = 0

  /** Answers when the last note has faded away. */
  async play(notes: readonly Note[], volume: number) {
    this.#context ??= new AudioContext()
    const context = this.#context
    const asked = performance.now()
    this.#sounding++
    try {
      // it waits while the browser allows no sound
      await context.resume()
      if (performance.now() - asked > latestMilliseconds) return
      await Promise.all(notes.map((note) => strike(context, note, volume)))
    } finally {
      this.#sounding--
      // a context that runs keeps the device awake
      if (this.#sounding === 0) await context.suspend()
    }
  }
}

/** A soft mallet: a tone with a little of its octaves, at once there and fading. */
const strike = (context: BaseAudioContext, { at, hertz, to = hertz, seconds, loud = 1 }: Note, volume: number) =>
  new Promise<void>((resolve) => {
    const start = context.currentTime + 0.01 + at
    const end = start + seconds
    const tone = context.createOscillator()
    tone.setPeriodicWave(context.createPeriodicWave([0, 0, 0, 0, 0], [0, 1, 0.22, 0, 0.06]))
    tone.frequency.setValueAtTime(hertz, start)
    tone.frequency.exponentialRampToValueAtTime(to, end)
    const loudness = context.createGain()
    loudness.gain.setValueAtTime(0, start)
    // half of the slider sounds half as loud
    loudness.gain.linearRampToValueAtTime(fullLoudness * loud * volume ** 2, start + 0.006)
    loudness.gain.setTargetAtTime(0, start + 0.006, seconds / 5)
    tone.connect(loudness).connect(context.destination)
    tone.onended = () => resolve()
    tone.start(start)
    tone.stop(end)
  })

export class CueSounds {
  readonly #speaker = new Speaker()
  #wanted: ReadonlySet<string> = new Set()
  #volume = 1
  #ringing: ReturnType<typeof setInterval> | undefined

  constructor(table: OperationTable) {
    table.serve(core.setSoundCues, ({ cues, volume }) => {
      this.#wanted = new Set(cues)
      this.#volume = volume
    })
    table.serve(core.playCue, ({ cue }) => this.play(cue))
    table.serve(core.previewSound, ({ cue, volume }) => this.#sound(cues[cue] ?? [], volume))
    table.serve(core.ringStart, () => this.startRinging())
    table.serve(core.ringStop, () => this.stopRinging())
    table.serve(core.voiceTestSpeakers, () => this.#speaker.play(speakerTest, 1))
  }

  /** Plays a cue if the person wants to hear it now. */
  play(cue: string) {
    if (this.#wanted.has(cue)) this.#sound(cues[cue] ?? [], this.#volume)
  }

  startRinging() {
    if (this.#ringing !== undefined) return
    const once = () => this.#sound(ring, this.#volume)
    once()
    this.#ringing = setInterval(once, ringEverySeconds * 1000)
  }

  stopRinging() {
    clearInterval(this.#ringing)
    this.#ringing = undefined
  }

  /** A machine without speakers stays silent. */
  #sound(notes: readonly Note[], volume: number) {
    this.#speaker.play(notes, volume).catch(() => {})
  }
}
