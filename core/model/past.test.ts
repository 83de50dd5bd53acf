/*
 * Compares `divergedAt` with expected results for copies of one node, whose starts count from 1,
 * 10 and 20.
 */
import { expect, test } from 'vitest'
import { divergedAt } from './past'

/** `b10` is the start "b", which counts from 10. */
const starts = (...named: readonly string[]) =>
  named.map((one) => ({ id: one.slice(0, 1), from: Number(one.slice(1)) }))
const node = starts('a1', 'b10', 'c20')

// The earlier of the two next starts decides: after the shared `b10`, `x15` comes before the
// node's 20, which gives 14; after `a1`, the node's 10 comes before `x30`, which gives 9.
test.each([
  ['has the newest starts', starts('a1', 'b10', 'c20'), 25, undefined],
  ['has everything up to a start that it missed', starts('a1', 'b10'), 19, undefined],
  ['has changes that the node has lost', starts('a1', 'b10'), 22, 19],
  ['knows a lost start from before the node’s next one', starts('a1', 'b10', 'x15'), 40, 14],
  ['knows a lost start from after the node’s next one', starts('a1', 'x30'), 40, 9],
  ['was made from another node', starts('x1'), 5, 0],
])('a copy that %s', (_what, known, highestSeen, expected) => {
  expect(divergedAt(node, { starts: known, highestSeen })).toBe(expected)
})
