/** Chooses one of a few colours that can be read in both themes, or none. */
import NoneIcon from '@mui/icons-material/BlockRounded'
import { useId } from 'react'
import { useL } from '../../l10n/use_l'
import { colorFromRgb } from '../palette'
import style from './color_picker.module.css'

const colors = [
  0xff6b6b, 0xff9f43, 0xffd27a, 0x3ddc97, 0x2ed1c4, 0x5dadec, 0x7c8cff, 0xb18cff, 0xf27ad0, 0xc9ced6,
] as const

interface ColorPickerProps {
  readonly label: string
  /** As 0xRRGGBB. */
  readonly value: number | undefined
  readonly onChanged: (color: number | undefined) => void
}

export const ColorPicker = ({ label, value, onChanged }: ColorPickerProps) => {
  const l = useL()
  const group = useId()
  return (
    <fieldset className={style.picker}>
      <legend className={style.label}>{label}</legend>
      <div className={style.colors}>
        {[undefined, ...colors].map((color) => {
          const name = color === undefined ? l.roleNoColour : colorFromRgb(color)
          return (
            <label
              key={name}
              data-key={`color-${color === undefined ? 'none' : name}`}
              data-tip={name}
              className={style.color}
              style={{ background: color === undefined ? undefined : name }}
            >
              <input
                type="radio"
                name={group}
                className="visually-hidden"
                aria-label={name}
                checked={color === value}
                onChange={() => onChanged(color)}
              />
              {color === undefined && <NoneIcon />}
            </label>
          )
        })}
      </div>
    </fieldset>
  )
}
