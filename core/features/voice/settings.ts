/** How somebody talks and hears, as they chose on this device. */
import { VoiceSettingsView } from '../../../src/core_bridge/core'
import { f64, fields, list, text } from '../../../src/core_bridge/wire'
import type { MicrophoneSettings } from '../../page/media/microphone'
import type { TalkingSettings } from '../../page/media/talking'
import { put, type Store } from '../../page/store'

const settingsKey = 'voice:settings'
const volumesKey = 'voice:volumes'

const Volumes = list(fields({ userId: text, volume: f64 }))

const atFirst: VoiceSettingsView = {
  inputDevice: '',
  outputDevice: '',
  inputDeviceName: '',
  outputDeviceName: '',
  inputVolume: 1,
  outputVolume: 1,
  profile: 'isolation',
  autoSensitivity: true,
  sensitivityDb: -50,
  noise: 'standard',
  echoCancellation: true,
  autoGain: true,
  pushToTalk: false,
  pttKey: '',
  pttKeyLabel: '',
  pttReleaseMs: 200,
  muteKey: '',
  muteKeyLabel: '',
  deafenKey: '',
  deafenKeyLabel: '',
  waylandKeys: 'own',
  warnNoInput: true,
  confirmSwitch: false,
  unused24: false,
  unused25: '',
  unused26: false,
  unused27: false,
  unused28: false,
}

const filters = (settings: VoiceSettingsView): Omit<MicrophoneSettings, 'device' | 'volume'> => {
  const { profile, noise, echoCancellation, autoGain } = settings
  if (profile === 'studio') return { noise: 'off', echoCancellation: false, autoGain: false }
  if (profile === 'isolation') return { noise: 'strong', echoCancellation: true, autoGain: true }
  return { noise, echoCancellation, autoGain }
}

export class VoiceSettings {
  present = atFirst
  readonly #volumes = new Map<string, number>()
  readonly #loading: Promise<void>

  constructor(private readonly store: Store) {
    this.#loading = this.#load()
  }

  get loaded() {
    return this.#loading
  }

  get talking(): TalkingSettings {
    const { inputDeviceName, inputVolume, profile, autoSensitivity, sensitivityDb } = this.present
    const { pushToTalk, pttReleaseMs, warnNoInput } = this.present
    const isOwnThreshold = profile === 'custom' && !autoSensitivity
    return {
      microphone: { device: inputDeviceName, volume: inputVolume, ...filters(this.present) },
      gate: { thresholdDb: isOwnThreshold ? sensitivityDb : undefined, pushToTalk, releaseMs: pttReleaseMs },
      warnsOfSilence: warnNoInput,
    }
  }

  /** Nobody presses a key to hear themselves. */
  get talkingWithoutKey(): TalkingSettings {
    const { talking } = this
    return { ...talking, gate: { ...talking.gate, pushToTalk: false } }
  }

  async save(settings: VoiceSettingsView) {
    await this.store.write([put(settingsKey, VoiceSettingsView, settings)])
    this.present = settings
  }

  /** How loud somebody is to be heard: 1 as they are. */
  volumeOf(userId: string) {
    return this.#volumes.get(userId) ?? 1
  }

  async setVolume(userId: string, volume: number) {
    this.#volumes.set(userId, volume)
    if (volume === 1) this.#volumes.delete(userId)
    const all = [...this.#volumes].map(([userId, volume]) => ({ userId, volume }))
    await this.store.write([put(volumesKey, Volumes, all)])
  }

  async #load() {
    this.present = (await this.store.read(settingsKey, VoiceSettingsView)) ?? atFirst
    for (const { userId, volume } of (await this.store.read(volumesKey, Volumes)) ?? []) {
      this.#volumes.set(userId, volume)
    }
  }
}
