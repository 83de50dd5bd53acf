/** Buttons for the most frequent actions, above the message under the pointer, and one that opens the menu with all of them. */
import MoreIcon from '@mui/icons-material/MoreHorizRounded'
import { useRef } from 'react'
import type { LineView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { whileMarked } from './marked_message'
import style from './message_action_bar.module.css'
import { messageActions } from './message_actions'
import type { MessageContext } from './message_context'
import { showMessageMenu } from './message_menu'

interface ActionBarProps {
  readonly line: LineView
  readonly context: MessageContext
}

/**
 * This only filters. The order of the buttons comes from messageActions, so reordering these keys
 * changes nothing. A deleted message that offers 'thread' and 'pin' shows only the thread button
 * here, and pinning stays in the menu.
 */
const keysInBar: readonly string[] = ['react', 'reply', 'thread']

export const ActionBar = ({ line, context }: ActionBarProps) => {
  const l = useL()
  const bar = useRef<HTMLDivElement>(null)
  // Measures the bar at the moment of the call, not while rendering, so that what opens appears at
  // the lower left corner of the bar's current position. Without an element the point is 0, 0.
  const pointBelow = () => {
    const { left = 0, bottom = 0 } = bar.current?.getBoundingClientRect() ?? {}
    return { x: left, y: bottom }
  }
  // Added after the filter, so the menu can be reached even if none of the other keys apply to the
  // message.
  const more = {
    key: 'more',
    label: l.messageMore,
    icon: <MoreIcon />,
    run: () => showMessageMenu(line, context, pointBelow()),
  }
  const actions = messageActions(line, context, pointBelow).filter(({ key }) => keysInBar.includes(key))
  return (
    <div className={style.place}>
      <div ref={bar} role="toolbar" aria-label={l.messageMore} className={style.bar}>
        {[...actions, more].map(({ key, label, icon, run }) => (
          <IconAction
            key={key}
            data-key={`bar-${key}`}
            label={label}
            onClick={({ currentTarget }) => whileMarked(currentTarget, run)}
          >
            {icon}
          </IconAction>
        ))}
      </div>
    </div>
  )
}
