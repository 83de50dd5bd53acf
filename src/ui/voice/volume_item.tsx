/** A menu item with which the user changes how loud they hear a person, with the slider or the left and right keys. */
import MenuItem from '@mui/material/MenuItem'
import Slider from '@mui/material/Slider'
import { type KeyboardEvent, useRef, useState } from 'react'
import { useL } from '../../l10n/use_l'
import style from './volume_item.module.css'

interface VolumeProps {
  readonly volume: number
  readonly onChange: (volume: number) => void
}

/** Volumes are factors: 1 is the original loudness. */
const step = 0.05
const loudest = 2
/** While the slider moves, a new volume is sent at most once in this time. */
const sendEveryMs = 150

export const VolumeItem = ({ volume: initialVolume, onChange }: VolumeProps) => {
  const l = useL()
  const [volume, setVolume] = useState(initialVolume)
  const sentAt = useRef(0)
  const send = (volume: number) => {
    sentAt.current = performance.now()
    onChange(volume)
  }
  const move = (volume: number) => {
    setVolume(volume)
    if (performance.now() - sentAt.current > sendEveryMs) send(volume)
  }
  const pressKey = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (direction === undefined) return
    event.preventDefault()
    const next = Math.min(loudest, Math.max(0, volume + direction * step))
    setVolume(next)
    send(next)
  }
  const percent = l.percentValue(Math.round(volume * 100))
  return (
    <MenuItem
      disableRipple
      data-key="person-volume"
      role="slider"
      aria-label={l.personVolumeLabel}
      aria-valuemin={0}
      aria-valuemax={loudest * 100}
      aria-valuenow={Math.round(volume * 100)}
      aria-valuetext={percent}
      className={style.item}
      onKeyDown={pressKey}
    >
      <span className={style.label}>
        <span>{l.personVolumeLabel}</span>
        <span>{percent}</span>
      </span>
      <Slider
        aria-hidden
        size="small"
        min={0}
        max={loudest}
        step={step}
        value={volume}
        slotProps={{ input: { tabIndex: -1 } }}
        onChange={(_event, volume) => move(Number(volume))}
        onChangeCommitted={(_event, volume) => send(Number(volume))}
      />
    </MenuItem>
  )
}
