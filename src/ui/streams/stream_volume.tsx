/** How loud the person hears somebody's stream. */
import SilentIcon from '@mui/icons-material/VolumeOffRounded'
import LoudIcon from '@mui/icons-material/VolumeUpRounded'
import Slider from '@mui/material/Slider'
import { useState } from 'react'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import type { ScreenShare } from './screen_share'
import style from './stream_volume.module.css'

interface VolumeProps {
  readonly stream: core.StreamView
  readonly share: ScreenShare
}

export const StreamVolume = ({ stream: { userId, name, volume, muted }, share }: VolumeProps) => {
  const l = useL()
  /** While the slider moves. */
  const [pending, setPending] = useState<number>()
  const set = async (volume: number, muted: boolean) => {
    // what the core holds shows whether it worked
    await quietly(core.streamSetVolume({ userId, volume, muted }))
    await share.refresh()
    setPending(undefined)
  }
  const percent = (volume: number) => l.percentValue(Math.round(volume * 100))
  return (
    <span className={style.volume}>
      <IconAction
        data-key="stream-mute"
        label={muted ? l.voicePersonUnmute(name) : l.voicePersonMute(name)}
        onClick={() => set(volume, !muted)}
      >
        {muted ? <SilentIcon /> : <LoudIcon />}
      </IconAction>
      <Slider
        data-key="stream-volume"
        size="small"
        min={0}
        max={1}
        step={0.05}
        value={pending ?? volume}
        valueLabelDisplay="auto"
        valueLabelFormat={percent}
        aria-label={l.voicePersonVolume(name)}
        getAriaValueText={percent}
        onChange={(_event, volume) => setPending(Number(volume))}
        onChangeCommitted={(_event, volume) => set(Number(volume), false)}
      />
    </span>
  )
}
