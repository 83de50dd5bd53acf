/** The settings for the soundboard's sounds, which others play: whether the person hears them, and how loud. */
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { SwitchRow } from '../parts/switch_row'
import { SettingsCard } from '../settings/settings_parts'
import { VolumeRow } from '../settings/slider_row'

class SoundboardSettingsState extends ViewState {
  @observableRef accessor settings: core.SoundboardSettingsView | undefined = undefined

  override async start() {
    this.settings = await quietly(core.soundboardSettings())
  }

  show(change: Partial<core.SoundboardSettingsView>) {
    if (this.settings) this.settings = { ...this.settings, ...change }
  }

  save(change: Partial<core.SoundboardSettingsView>) {
    this.show(change)
    const { settings } = this
    return settings && attempt(() => core.setSoundboardSettings(settings))
  }
}

export const SoundboardSettings = observer(() => {
  const state = useViewState(() => new SoundboardSettingsState())
  const l = useL()
  const { settings } = state
  if (!settings) return null
  const { volume, muted } = settings
  return (
    <SettingsCard>
      <SwitchRow
        data-key="soundboard-mute"
        title={l.soundboardMute}
        note={l.soundboardMuteHint}
        checked={muted}
        onChange={(muted) => state.save({ muted })}
      />
      {!muted && (
        <VolumeRow
          data-key="soundboard-volume"
          label={l.soundboardVolumeLabel}
          volume={volume}
          max={1}
          onMove={(volume) => state.show({ volume })}
          onChange={(volume) => state.save({ volume })}
        />
      )}
    </SettingsCard>
  )
})
