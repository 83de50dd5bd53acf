/** Decides which sound of the microphone is sent: speech, or with push to talk everything while the key is held. */
import { silenceDb } from './loudness'

export interface GateSettings {
  /** Undefined if the threshold should follow the background noise. */
  readonly thresholdDb: number | undefined
  readonly pushToTalk: boolean
  /** How long sending continues after the key was released. */
  readonly releaseMs: number
}

/** Pauses between words are sent too, up to this length. */
const pauseMs = 400
const aboveNoiseDb = 12
/** The limits of a threshold that follows the background noise. */
const lowestDb = -60
const highestDb = -35
const lowestNoiseDb = lowestDb - aboveNoiseDb
const noiseRisesDbPerMs = 0.004

export class VoiceGate {
  muted = false
  #pressed = false
  #noiseDb = lowestNoiseDb
  #levelDb = silenceDb
  /** How long the gate stays open without more speech. */
  #remainingMs = 0

  constructor(public settings: GateSettings) {}

  get pressed() {
    return this.#pressed
  }

  set pressed(pressed: boolean) {
    this.#pressed = pressed
    if (!pressed && this.settings.pushToTalk) this.#remainingMs = this.settings.releaseMs
  }

  get thresholdDb() {
    return this.settings.thresholdDb ?? Math.min(highestDb, this.#noiseDb + aboveNoiseDb)
  }

  get levelDb() {
    return this.#levelDb
  }

  /** Whether the last piece of sound is to be sent. */
  get isOpen() {
    return !this.muted && (this.#remainingMs > 0 || (this.settings.pushToTalk && this.#pressed))
  }

  /**
   * The sound just before speech belongs to its first syllable, so it is sent too. With push to talk it isn't: what was said
   * before the key was pressed is private.
   */
  get sendsSoundBeforeSpeech() {
    return !this.muted && !this.settings.pushToTalk
  }

  /** Call this with the level of each piece of sound. */
  hear(levelDb: number, ms: number) {
    this.#levelDb = levelDb
    // The background noise is the level while nobody talks. It falls at once and rises slowly, so that speech hardly changes
    // it.
    const noiseDb = Math.min(levelDb, this.#noiseDb + noiseRisesDbPerMs * ms)
    this.#noiseDb = Math.max(lowestNoiseDb, noiseDb)
    const isSpeech = !this.settings.pushToTalk && levelDb > this.thresholdDb
    this.#remainingMs = isSpeech ? pauseMs : Math.max(0, this.#remainingMs - ms)
  }
}
