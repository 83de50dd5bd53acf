/** The dialog that sets how loud the user hears the sounds that one person plays. */
import QuietIcon from '@mui/icons-material/VolumeDownRounded'
import LoudIcon from '@mui/icons-material/VolumeUpRounded'
import Button from '@mui/material/Button'
import Slider from '@mui/material/Slider'
import { useState } from 'react'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import style from './sounds.module.css'

interface VolumeProps {
  readonly name: string
  readonly initial: number
  readonly close: (volume: number) => void
}

const VolumeDialog = ({ name, initial, close }: VolumeProps) => {
  const l = useL()
  const [volume, setVolume] = useState(initial)
  const percent = l.percentValue(Math.round(volume * 100))
  const save = { key: 'soundboard-volume-save', label: l.actionDone, run: () => close(volume) }
  return (
    <AppDialog title={l.soundboardVolumeFor(name)} width={380} action={save}>
      <div className={style.volume}>
        <QuietIcon />
        <Slider
          data-key="soundboard-user-volume"
          aria-label={l.soundboardVolumeFor(name)}
          min={0}
          max={2}
          step={0.05}
          value={volume}
          getAriaValueText={() => percent}
          onChange={(_event, volume) => setVolume(Number(volume))}
        />
        <LoudIcon />
      </div>
      <div className={style.volume}>
        <span>{percent}</span>
        <Button data-key="soundboard-volume-reset" onClick={() => close(1)}>
          {l.voiceReset}
        </Button>
      </div>
      <p className={dialog.note}>{l.soundboardPersonVolumeHint}</p>
    </AppDialog>
  )
}

export const showSoundboardUserVolume = async (userId: string, name: string) => {
  const initial = (await quietly(core.soundboardVolume({ userId }))) ?? 1
  const volume = await showDialog<number>((close) => <VolumeDialog name={name} initial={initial} close={close} />, {
    floating: true,
  })
  if (volume !== undefined) await attempt(() => core.setSoundboardVolume({ userId, volume }))
}
