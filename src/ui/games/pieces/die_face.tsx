/** A die: with pips where it has six sides, with numbers otherwise. */
import { useL } from '../../../l10n/use_l'
import style from './die_face.module.css'

interface DieFaceProps {
  readonly sides: number
  readonly value: number
  readonly size: number
}

/** By value; the places are columns and rows of a square of three. */
const pips: readonly (readonly (readonly [column: number, row: number])[])[] = [
  [],
  [[1, 1]],
  [
    [0, 0],
    [2, 2],
  ],
  [
    [0, 0],
    [1, 1],
    [2, 2],
  ],
  [
    [0, 0],
    [2, 0],
    [0, 2],
    [2, 2],
  ],
  [
    [0, 0],
    [2, 0],
    [1, 1],
    [0, 2],
    [2, 2],
  ],
  [
    [0, 0],
    [2, 0],
    [0, 1],
    [2, 1],
    [0, 2],
    [2, 2],
  ],
]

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
      {places?.length ? (
        places.map(([column, row]) => (
          <circle
            key={`${column}${row}`}
            className={value === 1 ? style.one : style.pip}
            cx={25 + 25 * column}
            cy={25 + 25 * row}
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
