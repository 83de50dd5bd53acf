/** The person's own voice in a call: opens the microphone, and sends its sound while the voice gate is open. */
import { messageOf } from '../../../src/core_bridge/native_core'
import type { Bytes } from '../../model/keys'
import { loudnessOf, silenceDb } from './loudness'
import { Microphone, type MicrophoneSettings } from './microphone'
import { SoundSender } from './sound_sender'
import type { Speakers } from './speakers'
import { type GateSettings, VoiceGate } from './voice_gate'

export interface TalkingSettings {
  readonly microphone: MicrophoneSettings
  readonly gate: GateSettings
  readonly warnsOfSilence: boolean
}

export class Talking {
  readonly #microphone: Microphone
  readonly #sender: SoundSender
  readonly #gate: VoiceGate
  /** Called when a device is plugged in or out. Opens the microphone again if it had a problem, or isn't the chosen one. */
  readonly #reopenIfNeeded = () => {
    const { device } = this.settings.microphone
    if (this.#problem || (device && device !== this.#microphone.device)) void this.open().catch(() => {})
  }
  readonly #releaseSpeakers: () => void
  #problem = ''
  #spokeAt = performance.now()

  constructor(
    speakers: Speakers,
    private settings: TalkingSettings,
    send: (packet: Bytes) => void,
  ) {
    const fail = (error: unknown) => {
      this.#problem = messageOf(error)
    }
    this.#releaseSpeakers = speakers.use()
    this.#gate = new VoiceGate(settings.gate)
    this.#microphone = new Microphone(speakers.context, fail)
    const sendSpeech = (packet: Bytes) => {
      this.#spokeAt = performance.now()
      send(packet)
    }
    this.#sender = new SoundSender(this.#microphone.track, this.#gate, sendSpeech, fail)
    navigator.mediaDevices.addEventListener('devicechange', this.#reopenIfNeeded)
  }

  /** Opens the microphone. */
  async open() {
    try {
      await this.#microphone.use(this.settings.microphone)
      this.#problem = ''
    } catch (error) {
      this.#problem = messageOf(error)
      throw error
    }
  }

  /** Applies other settings. If that fails, `problem` has the reason. */
  async use(settings: TalkingSettings) {
    this.settings = settings
    this.#gate.settings = settings.gate
    await this.open().catch(() => {})
  }

  /** Why others can't hear the person, as far as the microphone knows; empty if there is no problem. */
  get problem() {
    if (this.#problem || !this.settings.warnsOfSilence || this.#gate.muted || !this.#microphone.hasNoSignal) {
      return this.#problem
    }
    return "No sound from your microphone. Check that it's plugged in and not muted."
  }

  /** How long nothing has been sent. */
  get silentMs() {
    return performance.now() - this.#spokeAt
  }

  /** How loud the person is, from 0 to 1; 0 while nothing is sent. */
  get level() {
    return this.#gate.isOpen ? loudnessOf(this.#gate.levelDb) : 0
  }

  get meter() {
    const { levelDb, thresholdDb, isOpen } = this.#gate
    // with push to talk, no sound is too quiet
    const threshold = this.settings.gate.pushToTalk ? silenceDb : thresholdDb
    return { levelDb, thresholdDb: threshold, voiceDetected: isOpen }
  }

  set muted(muted: boolean) {
    this.#gate.muted = muted
  }

  /** Whether the key for push to talk is held. */
  get pressed() {
    return this.#gate.pressed
  }

  set pressed(pressed: boolean) {
    this.#gate.pressed = pressed
  }

  stop() {
    navigator.mediaDevices.removeEventListener('devicechange', this.#reopenIfNeeded)
    this.#sender.stop()
    this.#microphone.close()
    this.#releaseSpeakers()
  }
}
