/** The speakers, voice settings and short sounds of a session. The speakers are opened when something first needs them. */
import type { VoiceSettingsView } from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import { Speakers } from '../../page/media/speakers'
import type { Session } from '../../page/session'
import { Cues } from '../sounds/cues'
import { VoiceSettings } from './settings'

/**
 * Keeps at most one set of speakers for the session, which the cues and other users of sound
 * share. The getter makes them on demand and applies the settings once these are loaded, and each
 * use postpones their closing. Speakers that report themselves unused are dropped before they are
 * closed, so the next use makes new ones. Saving settings changes speakers that are open, but
 * doesn't open any.
 */
class Equipment {
  readonly settings: VoiceSettings
  /**
   * Gets a function and not the speakers themselves, so that making the cues opens nothing.
   */
  readonly cues = new Cues(() => this.speakers)
  #speakers: Speakers | undefined

  constructor(session: Session) {
    this.settings = new VoiceSettings(session.store)
    session.own(() => this.#speakers?.close())
  }

  /** Undefined if sound isn't available. */
  get speakers() {
    if (typeof AudioContext === 'undefined') return undefined
    if (!this.#speakers) {
      const speakers = new Speakers()
      this.#speakers = speakers
      speakers.onUnused = () => {
        this.#speakers = undefined
        void speakers.close()
      }
      void this.settings.loaded.then(() => this.#apply(speakers))
    }
    this.#speakers.postponeClosing()
    return this.#speakers
  }

  async save(settings: VoiceSettingsView) {
    await this.settings.save(settings)
    if (this.#speakers) this.#apply(this.#speakers)
  }

  #apply(speakers: Speakers) {
    const { outputVolume, outputDeviceName } = this.settings.current
    speakers.volume = outputVolume
    void speakers.chooseDevice(outputDeviceName)
  }
}

export const equipmentOf = part((session: Session) => new Equipment(session))
