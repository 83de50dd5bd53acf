import { expect, test } from 'vitest'
import { columnsFor } from './call_view'
import { formatLiveTime } from './live_time'

test.each([
  [59_999, '0:59'],
  [3_599_999, '59:59'],
  [3_600_000, '1:00:00'],
  [45_296_000, '12:34:56'],
])('a stream that is live for %i ms shows %s', (milliseconds, shown) => {
  expect(formatLiveTime(milliseconds)).toBe(shown)
})

test.each([
  [1, 900, 1],
  [5, 700, 3],
  [5, 400, 2],
  [2, 100, 1],
])('%i pictures in %i pixels stand in %i columns', (tiles, width, columns) => {
  expect(columnsFor(tiles, width)).toBe(columns)
})
