/** Moving one thing in an order that everybody sees: thousands of pages are told of what changed, so as little as possible does. */

interface Placed {
  readonly position: number
}

/** The positions that change when something comes to stand before `next`, or at the end: nearly always its own alone. */
export const movedBefore = <T extends Placed>(
  others: readonly T[],
  moved: T,
  next: T | undefined,
): ReadonlyMap<T, number> => {
  const at = next ? others.indexOf(next) : others.length
  const before = others[at - 1]?.position ?? (next ? next.position - 2 : -1)
  const after = next?.position ?? before + 2
  const between = (before + after) / 2
  if (before < between && between < after) return new Map([[moved, between]])
  // halved so often that there is no number between the two
  return new Map(others.toSpliced(at, 0, moved).map((one, i) => [one, i]))
}
