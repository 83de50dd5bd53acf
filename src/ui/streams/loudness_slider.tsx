/** A slider for the volume of a person or of a sound. The volume is only set when the person lets go. */
import Slider from '@mui/material/Slider'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'

interface LoudnessSliderProps {
  readonly 'data-key': string
  readonly className?: string
  readonly name: string
  readonly volume: number
  /** Until this has finished, the slider shows the chosen volume. */
  readonly set: (volume: number) => unknown
}

export const LoudnessSlider = ({ name, volume, set, ...rest }: LoudnessSliderProps) => {
  const l = useL()
  const [pending, setPending] = useState<number>()
  const percent = (volume: number) => l.percentValue(Math.round(volume * 100))
  return (
    <Slider
      {...rest}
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
      onChangeCommitted={async (_event, volume) => {
        await set(Number(volume))
        setPending(undefined)
      }}
    />
  )
}
