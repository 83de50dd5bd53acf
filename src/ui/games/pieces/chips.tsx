/** Draws a single chip, or a stack that gets higher with the amount. */
import { useL } from '../../../l10n/use_l'
import { formatChips } from './chip_amount'
import style from './chips.module.css'

interface ChipDiscProps {
  readonly size: number
  readonly color?: string
}

/** Smaller chips are drawn without their pattern, which would only blur. */
const plainBelow = 18

export const ChipDisc = ({ size, color = 'var(--chip-gold)' }: ChipDiscProps) => (
  <svg viewBox="0 0 100 100" width={size} height={size} className={style.disc} fill={color} aria-hidden="true">
    <circle cx="50" cy="50" r="50" />
    {size >= plainBelow && (
      <>
        <circle className={style.spots} cx="50" cy="50" r="41" pathLength={360} />
        <circle className={style.ring} cx="50" cy="50" r="27.5" />
        <circle className={style.rim} cx="50" cy="50" r="49" />
      </>
    )}
  </svg>
)

const colorOf = (amount: number) => {
  if (amount < 25) return '#c62828'
  if (amount < 100) return '#2e7d32'
  if (amount < 500) return '#1565c0'
  if (amount < 1000) return '#7e57c2'
  return '#2d2d2d'
}

const chipHeight = 4
const mostChips = 5

export const ChipStack = ({ amount, size }: { readonly amount: number; readonly size: number }) => {
  const l = useL()
  // one more chip whenever the amount is ten times as large
  const tens = Math.floor(Math.log(Math.max(0, amount) + 1) / Math.LN10)
  const count = Math.min(mostChips, Math.max(1, tens))
  const bottoms = Array.from({ length: count }, (_, at) => at * chipHeight)
  return (
    <span
      role="img"
      aria-label={l.gameChipCount(formatChips(amount))}
      className={style.stack}
      style={{ width: size, height: size + chipHeight * count }}
    >
      {bottoms.map((bottom) => (
        <span key={bottom} style={{ bottom }}>
          <ChipDisc size={size} color={colorOf(amount)} />
        </span>
      ))}
    </span>
  )
}
