/** A slider in a settings card. `onMove` is called while the thumb moves, `onChange` when it is released. */
import Slider from '@mui/material/Slider'
import { useL } from '../../l10n/use_l'
import dialog from '../parts/app_dialog.module.css'
import style from './slider_row.module.css'

interface SliderRowProps {
  readonly 'data-key': string
  readonly label: string
  readonly note?: string
  readonly value: number
  /** The value as text, unless the label contains it. */
  readonly text?: string
  readonly min?: number
  readonly max: number
  readonly step: number
  readonly disabled?: boolean
  readonly onMove: (value: number) => void
  readonly onChange: (value: number) => void
}

export const SliderRow = (props: SliderRowProps) => {
  const { 'data-key': dataKey, label, note, value, text, min = 0, max, step, disabled, onMove, onChange } = props
  return (
    <div>
      <div className={style.head}>
        <span>{label}</span>
        <span className={dialog.note}>{text}</span>
      </div>
      {note && <span className={dialog.note}>{note}</span>}
      <Slider
        data-key={dataKey}
        aria-label={label}
        size="small"
        min={min}
        max={max}
        step={step}
        value={Math.min(max, Math.max(min, value))}
        disabled={disabled}
        getAriaValueText={() => text ?? label}
        onChange={(_event, value) => onMove(Number(value))}
        onChangeCommitted={(_event, value) => onChange(Number(value))}
      />
    </div>
  )
}

type VolumeRowProps = Omit<SliderRowProps, 'text' | 'step' | 'value'> & { readonly volume: number }

/** A slider for a volume, where 1 stands for 100 %. */
export const VolumeRow = ({ volume, ...row }: VolumeRowProps) => (
  <SliderRow {...row} value={volume} step={0.05} text={useL().percentValue(Math.round(volume * 100))} />
)
