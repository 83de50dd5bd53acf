/** Decides when somebody is heard: when they talk, or while they hold their key. Who is silent sends nothing. */
import { silenceDb } from './loudness'

export interface GateSettings {
  /** Nothing: the threshold follows the background noise. */
  readonly thresholdDb: number | undefined
  readonly pushToTalk: boolean
  /** How long sending goes on after the key. */
  readonly releaseMs: number
}

/** Pauses between words are part of speech. */
const pauseMs = 400
const aboveNoiseDb = 12
/** However quiet or noisy the room is, the threshold that follows it stays between these. */
const lowestDb = -60
const highestDb = -35
const noiseRisesDbPerMs = 0.004

export class VoiceGate {
  muted = false
  #pressed = false
  #noiseDb = lowestDb - aboveNoiseDb
  #levelDb = silenceDb
  #openMs = 0

  constructor(public settings: GateSettings) {}

  get pressed() {
    return this.#pressed
  }

  set pressed(pressed: boolean) {
    this.#pressed = pressed
    if (!pressed && this.settings.pushToTalk) this.#openMs = this.settings.releaseMs
  }

  get thresholdDb() {
    return this.settings.thresholdDb ?? Math.min(highestDb, this.#noiseDb + aboveNoiseDb)
  }

  get levelDb() {
    return this.#levelDb
  }

  /** Whether the last piece of sound was part of speech. */
  get isOpen() {
    return !this.muted && (this.#openMs > 0 || (this.settings.pushToTalk && this.#pressed))
  }

  /** What came just before the voice belongs to its first syllable; what came before the key was pressed is private. */
  get takesWhatCameBefore() {
    return !this.muted && !this.settings.pushToTalk
  }

  /** Takes the level of the next piece of sound. */
  hear(levelDb: number, ms: number) {
    this.#levelDb = levelDb
    // the background is what is left when nobody talks: it is found at once, and forgotten slowly
    const noiseDb = Math.min(levelDb, this.#noiseDb + noiseRisesDbPerMs * ms)
    this.#noiseDb = Math.max(lowestDb - aboveNoiseDb, noiseDb)
    const isSpeech = !this.settings.pushToTalk && levelDb > this.thresholdDb
    this.#openMs = isSpeech ? pauseMs : Math.max(0, this.#openMs - ms)
  }
}
