/** The number of unread messages. If some mention the person, only those are counted, and the badge has another colour. */
import style from './unread_badge.module.css'

interface UnreadBadgeProps {
  readonly count: number
  readonly mentions: number
  readonly dataKey?: string
  /** Screen readers read this instead of the number. */
  readonly label?: string
}

export const UnreadBadge = ({ count, mentions, dataKey, label }: UnreadBadgeProps) => {
  if (count === 0) return null
  const shown = mentions || count
  return (
    <span data-key={dataKey} className={mentions > 0 ? style.mentions : style.badge}>
      <span aria-hidden={label !== undefined}>{shown > 99 ? '99+' : shown}</span>
      {label && <span className="visually-hidden">{label}</span>}
    </span>
  )
}
