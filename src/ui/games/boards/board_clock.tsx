/** A player's remaining time. It updates itself, so that nothing else is drawn again while a clock runs. */
import { useEffect, useState } from 'react'
import { formatLiveTime } from '../../../l10n/times'
import { useL } from '../../../l10n/use_l'
import style from './board_clock.module.css'

/** Rounded up, so that 0:00 means that no time is left. */
const clockText = (milliseconds: number) => formatLiveTime(Math.ceil(Math.max(milliseconds, 0) / 1000) * 1000)

interface BoardClockProps {
  readonly seat: number
  readonly player: string
  /** The time that was left when the clock started to run. */
  readonly milliseconds: number
  readonly runningSince: number | undefined
  /** Only the lower clock is highlighted while it runs: it is the person's own, unless they only watch. */
  readonly isLower: boolean
}

export const BoardClock = ({ seat, player, milliseconds, runningSince, isLower }: BoardClockProps) => {
  const l = useL()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (runningSince === undefined) return undefined
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 500)
    return () => clearInterval(timer)
  }, [runningSince])
  const time = clockText(milliseconds - (runningSince === undefined ? 0 : Math.max(0, now - runningSince)))
  return (
    <span
      role="timer"
      data-key={`clock-${seat}`}
      aria-label={l.boardClock({ player, time })}
      className={`${style.clock} ${isLower && runningSince !== undefined ? style.highlighted : ''}`}
    >
      {time}
    </span>
  )
}
