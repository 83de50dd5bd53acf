/** Stores the voice settings of this device, and how loud each person is heard here. */
import { VoiceSettingsView } from '../../../src/core_bridge/core'
import { f64, list, named, text, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import type { MicrophoneSettings } from '../../page/media/microphone'
import type { TalkingSettings } from '../../page/media/talking'
import type { Store } from '../../page/store'
import { StoredSetting } from '../../page/stored_setting'

/**
 * Holds just the people whose volume differs from 1.
 */
const Volumes = growing({ people: field(1, list(growing({ userId: field(1, text), volume: field(2, f64) }))) })
type Volumes = Value<typeof Volumes>

/**
 * With the profile 'isolation', the values for noise, echo, gain and sensitivity below have no
 * effect yet; they are what somebody starts from who switches to 'custom'.
 */
const initialSettings: VoiceSettingsView = {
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
}

/**
 * Two profiles fix all three filters, whatever the person chose for them: 'studio' turns them off
 * and 'isolation' turns them fully on. The stored choices stay untouched and count again under any
 * other profile.
 */
const filters = (settings: VoiceSettingsView): Omit<MicrophoneSettings, 'device' | 'volume'> => {
  const { profile, noise, echoCancellation, autoGain } = settings
  if (profile === 'studio') return { noise: 'off', echoCancellation: false, autoGain: false }
  if (profile === 'isolation') return { noise: 'strong', echoCancellation: true, autoGain: true }
  return { noise, echoCancellation, autoGain }
}

export class VoiceSettings {
  readonly #settings: StoredSetting<VoiceSettingsView>
  readonly #volumes: StoredSetting<Volumes>
  /**
   * Resolves when both the settings and the volumes have been read.
   */
  readonly loaded: Promise<unknown>

  constructor(store: Store) {
    this.#settings = new StoredSetting(store, 'voice:settings', named(VoiceSettingsView), initialSettings)
    this.#volumes = new StoredSetting(store, 'voice:volumes', Volumes, { people: [] })
    this.loaded = Promise.all([this.#settings.loaded, this.#volumes.loaded])
  }

  get current() {
    return this.#settings.current
  }

  /**
   * Worked out anew at each read, so whoever uses it has to read it again after a save.
   */
  get talking(): TalkingSettings {
    const { inputDeviceName, inputVolume, profile, autoSensitivity, sensitivityDb } = this.current
    const { pushToTalk, pttReleaseMs, warnNoInput } = this.current
    // With 'custom', `autoSensitivity` off and `sensitivityDb` -50, the gate gets -50. With
    // 'isolation' and the same values it gets undefined, so no fixed threshold is set.
    const isThresholdChosen = profile === 'custom' && !autoSensitivity
    return {
      microphone: { device: inputDeviceName, volume: inputVolume, ...filters(this.current) },
      gate: { thresholdDb: isThresholdChosen ? sensitivityDb : undefined, pushToTalk, releaseMs: pttReleaseMs },
      warnsOfSilence: warnNoInput,
    }
  }

  /** The settings without push-to-talk, for the microphone test. */
  get talkingWithoutKey(): TalkingSettings {
    const { talking } = this
    // Copies the gate instead of changing it; the threshold and the release time stay as they are.
    return { ...talking, gate: { ...talking.gate, pushToTalk: false } }
  }

  /**
   * Replaces all settings at once, so the caller must pass the complete set.
   */
  save(settings: VoiceSettingsView) {
    return this.#settings.change(settings)
  }

  /** A person's volume; 1 leaves it as it is. */
  volumeOf(userId: string) {
    // `??` and not `||`, since a stored volume of 0 has to stay 0.
    return this.#volumes.current.people.find((one) => one.userId === userId)?.volume ?? 1
  }

  setVolume(userId: string, volume: number) {
    return this.#volumes.change(({ people }) => {
      // Taking out the old entry first keeps at most one per person. If somebody at 0.5 is set to
      // 1.5, the list has one entry with 1.5; set to 1, it has none.
      const others = people.filter((one) => one.userId !== userId)
      return { people: volume === 1 ? others : [...others, { userId, volume }] }
    })
  }
}
