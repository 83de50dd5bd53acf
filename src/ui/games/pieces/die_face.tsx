/** Draws a die: with pips if it has six sides, otherwise with numbers. */
import { useL } from '../../../l10n/use_l'
import style from './die_face.module.css'

interface DieFaceProps {
  readonly sides: number
  readonly value: number
  readonly size: number
}

/** The places of the pips for each value, in a square of three by three, counted row by row. */
const pips = ['', '4', '08', '048', '0268', '02468', '023568']

export const DieFace = ({ sides, value, size }: DieFaceProps) => {
  const l = useL()
  const places = sides === 6 ? pips[value] : undefined
  return (
    <svg
      role="img"
      aria-label={l.gameDieLabel({ dieSides: sides, dieValue: value })}
      viewBox="0 0 100 100"
      width={size}
      height={size}
      className={sides === 6 ? style.cube : style.die}
    >
      {places ? (
        Array.from(places, Number).map((place) => (
          <circle
            key={place}
            className={value === 1 ? style.one : style.pip}
            cx={25 + 25 * (place % 3)}
            cy={25 + 25 * Math.floor(place / 3)}
            r={value === 1 ? 11 : 8.5}
          />
        ))
      ) : (
        <>
          <text className={style.value} x="50" y="53">
            {value}
          </text>
          <text className={style.sides} x="50" y="76">
            d{sides}
          </text>
        </>
      )}
    </svg>
  )
}
