/** The rows of a message list, and how they change in steps that the list can follow. */
import type { LineView } from '../../core_bridge/core'
import { Outgoing } from './outgoing'

export type Row = LineView | Outgoing

export const lineOf = (row: Row) => (row instanceof Outgoing ? row.line : row)

/** The same for a message on its way and for the line that it becomes. */
export const keyOf = (row: Row) => (row instanceof Outgoing ? (row.localId ?? row.line.id) : row.id)

/** Nobody reads whom they have blocked. */
export const withoutBlocked = (lines: readonly LineView[], blocked: ReadonlySet<string>) =>
  blocked.size === 0 ? lines : lines.filter(({ authorId }) => !blocked.has(authorId))

export interface Step {
  readonly rows: readonly Row[]
  /** What changed stands at the start: the list holds its place from the end. */
  readonly atStart: boolean
}

/**
 * The next step from the rows that are shown to those that are wanted. A list of the newest messages gains some at its end
 * while it loses or gains others at its start; each end changes in a step of its own.
 */
export const nextStep = (shown: readonly Row[], wanted: readonly Row[]): Step => {
  const [first] = shown
  const [wantedFirst] = wanted
  if (!first || !wantedFirst || keyOf(first) === keyOf(wantedFirst)) return { rows: wanted, atStart: false }
  const last = shown.findLastIndex((row) => !(row instanceof Outgoing))
  const key = shown[last] && keyOf(shown[last])
  const end = wanted.findLastIndex((row) => keyOf(row) === key)
  if (end < 0) return { rows: wanted, atStart: false }
  return { rows: [...wanted.slice(0, end + 1), ...shown.slice(last + 1)], atStart: true }
}
