/** Chooses one of a few colours. */
import NoneIcon from '@mui/icons-material/BlockRounded'
import { useId } from 'react'
import { useL } from '../../l10n/use_l'
import { colorFromRgb } from '../palette'
import style from './color_picker.module.css'

/**
 * `C` is the type of the colours on offer. It includes undefined only where "no colour" is a
 * choice, so `onChanged` can't give undefined to a caller whose list has no such swatch.
 */
interface Swatch<C> {
  /** As 0xRRGGBB; undefined for no colour. */
  readonly color: C
  /**
   * The swatch's tip and its accessible name. It is React's key too, so two swatches of a list
   * can't share it.
   */
  readonly name: string
}

interface SwatchesProps<C> {
  readonly label: string
  readonly colors: readonly Swatch<C>[]
  /**
   * Compared with `===`: a value that isn't among `colors` leaves all swatches unchecked.
   */
  readonly value: C
  readonly onChanged: (color: C) => void
}

export const Swatches = <C extends number | undefined>({ label, colors, value, onChanged }: SwatchesProps<C>) => {
  const group = useId()
  return (
    <fieldset className={style.picker}>
      <legend className={style.label}>{label}</legend>
      <div className={style.colors}>
        {colors.map(({ color, name }) => (
          <label
            key={name}
            data-key={`color-${color === undefined ? 'none' : colorFromRgb(color)}`}
            data-tip={name}
            className={style.color}
            style={{ background: color === undefined ? undefined : colorFromRgb(color) }}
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
        ))}
      </div>
    </fieldset>
  )
}

/** Names and icons in these colours can be read in both themes. */
const readableColors = [
  [0xff6b6b, 'colorRed'],
  [0xff9f43, 'colorOrange'],
  [0xffd27a, 'colorYellow'],
  [0x3ddc97, 'colorGreen'],
  [0x2ed1c4, 'colorTurquoise'],
  [0x5dadec, 'colorSkyBlue'],
  [0x7c8cff, 'colorBlue'],
  [0xb18cff, 'colorPurple'],
  [0xf27ad0, 'colorPink'],
  [0xc9ced6, 'colorGray'],
] as const

/**
 * Without `colors`, because `ColorPicker` spreads its props after its own list, and a list among
 * them would replace that.
 */
type ColorPickerProps = Omit<SwatchesProps<number | undefined>, 'colors'>

/** Chooses one of the readable colours, or none. */
export const ColorPicker = (props: ColorPickerProps) => {
  const l = useL()
  const none = { color: undefined, name: l.roleNoColour }
  // "None" comes first, then the table in its order. `l[name]` looks up the translated name, so
  // `[0xff6b6b, 'colorRed']` becomes `{ color: 0xff6b6b, name: l.colorRed }`.
  return <Swatches colors={[none, ...readableColors.map(([color, name]) => ({ color, name: l[name] }))]} {...props} />
}
