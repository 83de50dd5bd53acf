/** Something a person can do, as a value: toolbars, menus, dialogs, shortcuts and tests read the same list. */
import type { ReactNode } from 'react'

export interface Action {
  /** Names its control for tests, as `data-key`. */
  readonly key: string
  readonly label: string
  /** As large as suits the place where the action stands. */
  readonly icon?: ReactNode
  readonly run: () => void
  readonly disabled?: boolean
  /** One of several of which one is in force. */
  readonly checked?: boolean
  /** Can't be undone or hits somebody. */
  readonly danger?: boolean
  /** A second, smaller line. */
  readonly detail?: string
  /** Begins a new group in a menu. */
  readonly startsGroup?: boolean
}

/** Those that apply: `actionsOf(canManage && { key: 'rename', … }, …)`. */
export const actionsOf = (...actions: readonly (Action | false | undefined)[]): readonly Action[] =>
  actions.filter((action) => !!action)
