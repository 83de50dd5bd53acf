/** The rows of a message list, and the steps in which the list can change. */
import type { LineView } from '../../core_bridge/core'
import { Outgoing } from './outgoing'

export type Row = LineView | Outgoing

export const lineOf = (row: Row) => (row instanceof Outgoing ? row.line : row)

/** The key of a row. A queued message already has that of the line that it becomes, so it keeps its row when it is sent. */
export const keyOf = (row: Row) => (row instanceof Outgoing ? (row.localId ?? row.line.id) : row.id)

/** Leaves out the messages of blocked people. */
export const withoutBlocked = (lines: readonly LineView[], blocked: ReadonlySet<string>) =>
  blocked.size === 0 ? lines : lines.filter(({ authorId }) => !blocked.has(authorId))

export interface Step {
  readonly rows: readonly Row[]
  /** The start of the list has changed, so it has to keep its position as measured from the end. */
  readonly changesStart: boolean
}

/**
 * The next step from the shown rows to the wanted ones. The virtual list can follow a change at one end only. The newest
 * messages often change at both: new ones are added at the end, while the start gains or loses others.
 */
export const nextStep = (shown: readonly Row[], wanted: readonly Row[]): Step => {
  const [first] = shown
  const [wantedFirst] = wanted
  if (!first || !wantedFirst || keyOf(first) === keyOf(wantedFirst)) return { rows: wanted, changesStart: false }
  const lastSentIndex = shown.findLastIndex((row) => !(row instanceof Outgoing))
  const lastSent = shown[lastSentIndex]
  const wantedIndex = lastSent ? wanted.findLastIndex((row) => keyOf(row) === keyOf(lastSent)) : -1
  if (wantedIndex < 0) return { rows: wanted, changesStart: false }
  // first only the start changes: the rows after the last sent message stay as they are
  return { rows: [...wanted.slice(0, wantedIndex + 1), ...shown.slice(lastSentIndex + 1)], changesStart: true }
}
