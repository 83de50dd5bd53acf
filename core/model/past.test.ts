import { expect, test } from 'vitest'
import { divergedAt } from './past'

const starts = (...named: readonly string[]) =>
  named.map((one) => ({ id: one.slice(0, 1), from: Number(one.slice(1)) }))
const node = starts('a1', 'b10', 'c20')

test.each([
  ['heard all of the node', starts('a1', 'b10', 'c20'), 25, undefined],
  ['was away during a start', starts('a1', 'b10'), 19, undefined],
  ['heard what the node has lost', starts('a1', 'b10'), 22, 19],
  ['followed a start that the node has lost', starts('a1', 'b10', 'x15'), 40, 14],
  ['followed one that began after the node had gone back', starts('a1', 'x30'), 40, 9],
  ['knows another node', starts('x1'), 5, 0],
])('a copy that %s', (_what, known, heard, expected) => {
  expect(divergedAt(node, { starts: known, highestSeen: heard })).toBe(expected)
})
