/** A player's time. It counts by itself, and only it is drawn again. */
import { useEffect, useState } from 'react'
import { formatLiveTime } from '../../../l10n/times'
import { useL } from '../../../l10n/use_l'
import style from './board_clock.module.css'

/** A part of a second is still left. */
const clockText = (milliseconds: number) => formatLiveTime(Math.ceil(Math.max(milliseconds, 0) / 1000) * 1000)

interface BoardClockProps {
  readonly seat: number
  readonly player: string
  /** As it stood when it began to run. */
  readonly milliseconds: number
  readonly runningSince: number | undefined
  /** It is the time of whoever looks at it. */
  readonly isOwn: boolean
}

export const BoardClock = ({ seat, player, milliseconds, runningSince, isOwn }: BoardClockProps) => {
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
      className={`${style.clock} ${isOwn && runningSince !== undefined ? style.own : ''}`}
    >
      {time}
    </span>
  )
}
