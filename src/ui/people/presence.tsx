/** How a person's presence shows: a coloured dot, alone or on their picture, and its words. */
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
  /** The colour that it stands on. */
  readonly ring?: string
  /** Read aloud and shown to a pointer; without it the status stands beside the dot. */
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
        // whose picture it is stands beside it, but a button is read alone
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
