/**
 * Something that a person can do, such as an entry of a menu or a toolbar. Toolbars, menus, dialogs, shortcuts and tests use
 * the same lists of actions.
 */
import type { ReactNode } from 'react'

export interface Action {
  /** The `data-key` of its button or entry, by which tests find it. */
  readonly key: string
  readonly label: string
  /** The menu or toolbar decides how large the icon is. */
  readonly icon?: ReactNode
  readonly run: () => void
  readonly disabled?: boolean
  /** Set if the action is one of several choices: true for the current one. */
  readonly checked?: boolean
  /** The action can't be undone, or is directed against a person. */
  readonly danger?: boolean
  /** A second, smaller line below the label. */
  readonly detail?: string
  /** A menu shows a line above this entry. */
  readonly startsGroup?: boolean
}

/** Leaves out the actions that don't apply: `actionsOf(canManage && { key: 'rename', … }, …)`. */
export const actionsOf = (...actions: readonly (Action | false | undefined)[]): readonly Action[] =>
  actions.filter((action) => !!action)
