/** The number of unread messages. If some mention the person, only those are counted, and the badge has another colour. */
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import style from './unread_badge.module.css'

interface UnreadBadgeProps {
  readonly count: number
  readonly mentions: number
  readonly dataKey?: string
  /** What screen readers read instead of the number; by default `unreadText`. */
  readonly label?: string
}

/** Such as "3 unread messages" or "1 mention". */
export const unreadText = (l: L, count: number, mentions: number) =>
  mentions > 0 ? l.unreadMentions(mentions) : l.unreadMessages(count)

export const UnreadBadge = ({ count, mentions, dataKey, label }: UnreadBadgeProps) => {
  const l = useL()
  if (count === 0) return null
  const shown = mentions || count
  return (
    <span data-key={dataKey} className={mentions > 0 ? style.mentions : style.badge}>
      <span aria-hidden="true">{shown > 99 ? '99+' : shown}</span>
      <span className="visually-hidden">{label ?? unreadText(l, count, mentions)}</span>
    </span>
  )
}
