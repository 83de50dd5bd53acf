/** Moves an item within an ordered list. Every changed position is sent to thousands of pages, so as few as possible change. */

interface Placed {
  readonly position: number
}

/** The new positions when `moved` is put before `next`, or at the end. Nearly always only its own changes. */
export const movedBefore = <T extends Placed>(
  others: readonly T[],
  moved: T,
  next: T | undefined,
): ReadonlyMap<T, number> => {
  const at = next ? others.indexOf(next) : others.length
  // where there is no neighbour, assume one at a distance of 2: the position between is then a whole number
  const before = others[at - 1]?.position ?? (next ? next.position - 2 : -1)
  const after = next?.position ?? before + 2
  const between = (before + after) / 2
  if (before < between && between < after) return new Map([[moved, between]])
  // the gap was halved so often that no number is left in it: number all items again
  return new Map(others.toSpliced(at, 0, moved).map((one, i) => [one, i]))
}
