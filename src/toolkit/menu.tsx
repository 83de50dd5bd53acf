/** Shows actions to choose from, as a menu or as a list in a dialog or sheet. */
import CheckIcon from '@mui/icons-material/CheckRounded'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import ListSubheader from '@mui/material/ListSubheader'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import MenuList, { type MenuListProps } from '@mui/material/MenuList'
import type { ReactNode } from 'react'
import type { Action } from './actions'
import { launch, showSheet } from './launchers'
import { layout } from './layout'
import style from './menu.module.css'
import { motionOf } from './motion'
import type { Point } from './point'

const entriesOf = (actions: readonly Action[], choose: (action: Action) => void) =>
  actions.map((action) => (
    <MenuItem
      key={action.key}
      data-key={action.key}
      disabled={action.disabled}
      selected={action.checked}
      role={action.checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={action.checked}
      onClick={() => choose(action)}
      className={[style.entry, action.danger && style.danger, action.startsGroup && style.startsGroup]
        .filter(Boolean)
        .join(' ')}
    >
      {action.icon && <ListItemIcon>{action.icon}</ListItemIcon>}
      <ListItemText primary={action.label} secondary={action.detail} />
      {action.checked && <CheckIcon color="primary" sx={{ marginInlineStart: 2 }} />}
    </MenuItem>
  ))

/** Whether a key press opens a context menu. */
export const isMenuKey = ({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>) =>
  key === 'ContextMenu' || (key === 'F10' && shiftKey)

interface ActionListProps extends MenuListProps {
  readonly actions: readonly Action[]
  readonly choose: (action: Action) => void
  /** An item of another kind above the actions, such as a slider. */
  readonly first?: ReactNode
}

export const ActionList = ({ actions, choose, first, ...list }: ActionListProps) => (
  <MenuList {...list}>
    {first}
    {entriesOf(actions, choose)}
  </MenuList>
)

/**
 * Opens a menu at a point of the window or below an element, or a sheet on narrow screens, and runs the chosen action. Resolves
 * when that has ended. The label and the item `first` are shown above the actions.
 */
export const showMenu = async (
  at: Point | Element,
  actions: readonly Action[],
  label?: string,
  first?: ActionListProps['first'],
) => {
  if (actions.length === 0) return
  const list = {
    className: style.menu,
    'aria-label': label,
    subheader: label && (
      <ListSubheader disableSticky component="div" aria-hidden="true" className={style.label}>
        {label}
      </ListSubheader>
    ),
  }
  const position =
    'nodeType' in at
      ? ({ anchorEl: at } as const)
      : ({ anchorReference: 'anchorPosition', anchorPosition: { left: at.x, top: at.y } } as const)
  const chosen = layout.isNarrow
    ? await showSheet<Action>(
        (close) => <ActionList autoFocusItem actions={actions} choose={close} first={first} {...list} />,
        label,
      )
    : await launch<Action>((close, open, remove) => (
        <Menu
          open={open}
          onClose={() => close()}
          transitionDuration={motionOf('menu')}
          slotProps={{
            transition: { onExited: remove },
            list: { dense: true, ...list },
          }}
          {...position}
        >
          {first}
          {entriesOf(actions, close)}
        </Menu>
      ))
  await chosen?.run()
}
