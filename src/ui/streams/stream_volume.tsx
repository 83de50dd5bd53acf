/** The volume at which the person hears a stream. */
import SilentIcon from '@mui/icons-material/VolumeOffRounded'
import LoudIcon from '@mui/icons-material/VolumeUpRounded'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { LoudnessSlider } from './loudness_slider'
import type { ScreenShare } from './screen_share'
import style from './stream_volume.module.css'

interface VolumeProps {
  readonly stream: core.StreamView
  readonly share: ScreenShare
  /** Only the button, without the slider. */
  readonly isSmall: boolean
}

export const StreamVolume = ({ stream: { userId, name, volume, muted }, share, isSmall }: VolumeProps) => {
  const l = useL()
  const set = async (volume: number, muted: boolean) => {
    // if this fails, the refresh shows the old volume again
    await quietly(core.streamSetVolume({ userId, volume, muted }))
    // No copy is kept here: the slider and the icon show what `stream` holds, so they follow once
    // the share has read the new status.
    await share.refresh()
  }
  // Muting sends the volume unchanged, so that unmuting can return to the same level.
  const button = (
    <IconAction
      data-key="stream-mute"
      label={muted ? l.voicePersonUnmute(name) : l.voicePersonMute(name)}
      onClick={() => set(volume, !muted)}
    >
      {muted ? <SilentIcon /> : <LoudIcon />}
    </IconAction>
  )
  if (isSmall) return button
  // Moving the slider sends `false` for mute, so a muted stream is heard again at the new volume.
  // In the mixer, a muted row stays muted instead.
  return (
    <span className={style.volume}>
      {button}
      <LoudnessSlider data-key="stream-volume" name={name} volume={volume} set={(volume) => set(volume, false)} />
    </span>
  )
}
