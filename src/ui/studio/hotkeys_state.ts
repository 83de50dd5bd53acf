/** The keys that work the studio while something else is in front. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { ViewState } from '../../toolkit/view_state'
import type { StudioState } from './studio_state'

export class HotkeysState extends ViewState {
  /** The action whose key is awaited. */
  @observable accessor capturing: string | undefined = undefined

  constructor(private readonly state: StudioState) {
    super()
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
