/*
 * Checks dragging and zooming of a crop at its limits. The results are computed while the table is
 * built, before the tests run.
 */
import { expect, test } from 'vitest'
import { type Crop, moveHandle, zoomTo } from './crop'

const whole = { x: 0, y: 0, w: 1, h: 1 }

/**
 * Rounds to three decimals, because sums such as 0.1 + 0.6 aren't exact and `toEqual` would
 * notice.
 */
const shown = ({ x, y, w, h }: Crop) => [x, y, w, h].map((share) => Math.round(share * 1000) / 1000)

test.each([
  ['an edge beyond the source', moveHandle('left', { x: 0.1, y: 0, w: 0.5, h: 1 }, -0.4, 0), [0, 0, 0.6, 1]],
  ['an edge that pushes the other', moveHandle('left', { x: 0.1, y: 0, w: 0.5, h: 1 }, 0.6, 0), [0.7, 0, 0.2, 1]],
  ['an edge that pushes the other to the end', moveHandle('top', whole, 0, 2), [0, 0.8, 1, 0.2]],
  ['the right edge moves only sideways', moveHandle('right', whole, -0.25, -0.25), [0, 0, 0.75, 1]],
  [
    'the part, moved to the end',
    moveHandle('pan', { x: 0.2, y: 0.2, w: 0.5, h: 0.5 }, 0.9, -0.1),
    [0.5, 0.1, 0.5, 0.5],
  ],
  ['zoomed in as far as possible', zoomTo({ x: 0.4, y: 0.4, w: 0.4, h: 0.4 }, 9), [0.5, 0.5, 0.2, 0.2]],
  ['zoomed out without leaving the source', zoomTo({ x: 0.6, y: 0.1, w: 0.4, h: 0.2 }, 1), [0, 0, 1, 0.5]],
])('%s', (_what, crop, expected) => {
  expect(shown(crop)).toEqual(expected)
})
