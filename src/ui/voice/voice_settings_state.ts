/** The settings for microphone, speakers and keys. Every change is shown and saved immediately. */
import { observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'

const meterEveryMs = 60

/** What a key can be set for. */
export type KeyUse = 'ptt' | 'mute' | 'deafen'

const keyFields = {
  ptt: ({ key, label }: core.VoiceKeyView) => ({ pttKey: key, pttKeyLabel: label }),
  mute: ({ key, label }: core.VoiceKeyView) => ({ muteKey: key, muteKeyLabel: label }),
  deafen: ({ key, label }: core.VoiceKeyView) => ({ deafenKey: key, deafenKeyLabel: label }),
}

type Change = Partial<core.VoiceSettingsView>

export class VoiceSettingsState extends ViewState {
  readonly loaded = new Fetched(async () => {
    const [settings, devices, systemKey] = await Promise.all([
      core.voiceSettings(),
      core.voiceDevices(),
      core.voiceSystemKey(),
    ])
    // `loaded` is refreshed when devices change; that must not undo changes to the settings
    this.settings ??= settings
    return { devices, systemKey }
  })
  @observableRef accessor settings: core.VoiceSettingsView | undefined = undefined
  /** Why a change wasn't saved, or a test didn't start. */
  @observable accessor error: string | undefined = undefined
  /** Why the chosen key can't be used. */
  @observableRef accessor keyError: { readonly use: KeyUse; readonly text: string } | undefined = undefined
  @observable accessor testingMicrophone = false
  @observable accessor testingSpeakers = false
  /** What the next key that the person presses will be set for. */
  @observable accessor capturing: KeyUse | undefined = undefined
  @observableRef accessor meter: core.VoiceMeterView = { levelDb: -100, thresholdDb: -100, voiceDetected: false }

  override start() {
    this.loaded.load()
    // the person may plug in a device that they want to choose here
    this.listen(navigator.mediaDevices, 'devicechange', () => this.loaded.refresh())
    this.every(meterEveryMs, () => {
      this.meter = core.voiceMeter()
    })
    this.own(() => this.testingMicrophone && core.voiceTestStop())
  }

  /** Shows a change without saving it, for example while a slider moves. */
  show(change: Change) {
    if (this.settings) this.settings = { ...this.settings, ...change }
  }

  async save(change: Change) {
    this.show(change)
    const { settings } = this
    if (!settings) return
    await this.#attempt(() => core.setVoiceSettings({ settings }))
  }

  /** Waits for the next key or mouse button and saves it. Escape cancels. */
  async captureKey(use: KeyUse) {
    if (this.capturing) return
    this.capturing = use
    this.keyError = undefined
    try {
      const key = await core.voiceCaptureKey()
      if (key) await this.#saveKey(use, key)
    } catch (error) {
      this.keyError = { use, text: errorText(error) }
    }
    this.capturing = undefined
  }

  async removeKey(use: KeyUse) {
    this.keyError = undefined
    try {
      await this.#saveKey(use, { key: '', label: '' })
    } catch (error) {
      this.keyError = { use, text: errorText(error) }
    }
  }

  async toggleMicrophoneTest() {
    if (this.testingMicrophone) {
      core.voiceTestStop()
      this.testingMicrophone = false
      return
    }
    await this.#attempt(async () => {
      await core.voiceTestStart()
      if (this.ended) return core.voiceTestStop()
      this.testingMicrophone = true
      // the browser tells the names of devices only after the microphone was allowed
      await this.loaded.refresh()
    })
  }

  async testSpeakers() {
    this.testingSpeakers = true
    await this.#attempt(() => core.voiceTestSpeakers())
    this.testingSpeakers = false
  }

  /** If the key can't be used, the former one stays. */
  async #saveKey(use: KeyUse, key: core.VoiceKeyView) {
    const before = this.settings
    if (!before) return
    const settings = { ...before, ...keyFields[use](key) }
    this.settings = settings
    try {
      await core.setVoiceSettings({ settings })
    } catch (error) {
      this.settings = before
      throw error
    }
  }

  async #attempt(work: () => Promise<unknown>) {
    this.error = undefined
    try {
      await work()
    } catch (error) {
      this.error = errorText(error)
    }
  }
}
