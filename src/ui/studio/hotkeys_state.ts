/** Sets the hotkeys of the studio, which also work while another program is in front. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { ViewState } from '../../toolkit/view_state'
import type { StudioState } from './studio_state'

export class HotkeysState extends ViewState {
  /** The action whose new key the person is about to press. */
  @observable accessor capturing: string | undefined = undefined
  /** On this system, keys only work while the application is in front. */
  @observable accessor onlyInFront = false

  constructor(private readonly state: StudioState) {
    super()
  }

  override async start() {
    this.onlyInFront = (await quietly(core.voiceSystemKey()))?.onlyInFront ?? false
  }

  async capture(action: string) {
    if (this.capturing !== undefined) return
    this.capturing = action
    await this.state.run(async () => {
      try {
        const pressed = await core.voiceCaptureKey()
        if (pressed) await core.studioSetHotkey({ action, key: pressed.key, label: pressed.label })
      } finally {
        this.capturing = undefined
      }
    })
  }

  clear(action: string) {
    return this.state.run(() => core.studioSetHotkey({ action, key: '', label: '' }))
  }
}
