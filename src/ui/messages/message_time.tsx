/** When a message was sent. The visible text is short; its tip and screen readers have the full date. */
import { observer } from 'mobx-react-lite'
import { formatDateTime, formatTime, whenTextFor } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import style from './message_time.module.css'
import { today } from './today'

interface MessageTimeProps {
  /** Milliseconds since 1970. */
  readonly at: number
  /** Small, and without the day. */
  readonly timeOnly?: boolean
}

export const MessageTime = observer(({ at, timeOnly = false }: MessageTimeProps) => {
  const l = useL()
  const full = formatDateTime(at, l)
  return (
    <time className={timeOnly ? style.timeOnly : style.time} data-tip={full}>
      <span className="visually-hidden">{full}</span>
      <span aria-hidden>{timeOnly ? formatTime(at, l) : whenTextFor(l, at, new Date(today.start))}</span>
    </time>
  )
})
