/** Shows a person's presence as text, as a coloured dot, or as a dot on their picture. */
import { observer } from 'mobx-react-lite'
import { presenceOf } from '../../background/presence'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { statusColor } from '../palette'
import { Avatar } from '../parts/avatar'
import style from './presence.module.css'

export const statusText = (l: L, status: string) => {
  switch (status) {
    case 'online':
      return l.statusOnline
    case 'idle':
      return l.statusIdle
    case 'dnd':
      return l.statusDnd
    case 'invisible':
      return l.statusInvisible
    default:
      return l.statusOffline
  }
}

interface StatusDotProps {
  readonly status: string
  readonly size: number
  /** The colour of the background, for a ring around the dot. */
  readonly ring?: string
  /**
   * For screen readers and as a tooltip. Without it the dot is hidden from screen readers, because the status is next to it as
   * text.
   */
  readonly label?: string
}

export const StatusDot = ({ status, size, ring = 'var(--surface)', label }: StatusDotProps) => (
  <span
    data-key={`status-${status}`}
    {...(label === undefined ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label, title: label })}
    className={style.dot}
    style={{ width: size, height: size, borderWidth: size / 5, borderColor: ring, background: statusColor(status) }}
  />
)

interface StatusAvatarProps {
  readonly id: string
  readonly name: string
  readonly size: number
  readonly ring?: string
  readonly onTap?: () => void
}

const smallestDot = 10
const largestDot = 18

export const StatusAvatar = observer(({ id, name, size, ring, onTap }: StatusAvatarProps) => {
  const l = useL()
  const status = presenceOf(id)
  const inside = (
    <>
      <Avatar id={id} name={name} size={size} />
      <StatusDot
        status={status}
        size={Math.min(largestDot, Math.max(smallestDot, size * 0.36))}
        ring={ring}
        // screen readers read a button without the text beside it, so the button's label has the name too
        label={onTap ? l.labelValue({ label: name, value: statusText(l, status) }) : statusText(l, status)}
      />
    </>
  )
  const square = { width: size, height: size }
  if (!onTap) {
    return (
      <span className={style.avatar} style={square}>
        {inside}
      </span>
    )
  }
  return (
    <button type="button" className={style.avatar} style={square} data-tip={l.profileNamed(name)} onClick={onTap}>
      {inside}
    </button>
  )
})
