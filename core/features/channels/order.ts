/** Moves an item within an ordered list. Every changed position is sent to thousands of pages, so as few as possible change. */

interface Placed {
  readonly position: number
}

type Entry<R> = readonly [id: string, row: R]

/**
 * Puts `moved` before `next`, or at the end. Returns the rows whose positions change, with their new ones: nearly always only
 * `moved`.
 */
export const movedBefore = <R extends Placed>(
  others: readonly Entry<R>[],
  moved: Entry<R>,
  next: Entry<R> | undefined,
): readonly Entry<R>[] => {
  const withPosition = ([id, row]: Entry<R>, position: number): Entry<R> => [id, { ...row, position }]
  const at = next ? others.indexOf(next) : others.length
  // where there is no neighbour, assume one at a distance of 2: the position between is then a whole number
  const before = others[at - 1]?.[1].position ?? (next ? next[1].position - 2 : -1)
  const after = next?.[1].position ?? before + 2
  const between = (before + after) / 2
  if (before < between && between < after) return [withPosition(moved, between)]
  // the gap was halved so often that no number is left in it: number all items again
  return others.toSpliced(at, 0, moved).map(withPosition)
}
