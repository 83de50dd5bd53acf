/*
 * Checks `frame` in a 16:9 room with a table whose rows give a picture, its part that isn't black,
 * a fit and a chosen area, then the `crop` and `place` expected.
 */
import { expect, test } from 'vitest'
import { type Framing, frame, whole } from './framing'

const room = { width: 1600, height: 900 }
const tall = { width: 900, height: 900 }
/**
 * At equal width the room has 0.9 of this height, so filling it cuts off 0.1, within the 1/8 that
 * "auto" allows. The square would lose 0.4375.
 */
const almost = { width: 1600, height: 1000 }
const left = { x: 0, y: 0, w: 0.5, h: 1 }
const black = { x: 0.25, y: 0.25, w: 0.5, h: 0.5 }

test.each([
  ['a square is seen whole between two bars', tall, whole, 'fit', whole, whole, { x: 0.21875, y: 0, w: 0.5625, h: 1 }],
  [
    'a square fills the room without its top and bottom',
    tall,
    whole,
    'fill',
    whole,
    { x: 0, y: 0.21875, w: 1, h: 0.5625 },
    whole,
  ],
  ['"auto" shows a square whole', tall, whole, 'auto', whole, whole, { x: 0.21875, y: 0, w: 0.5625, h: 1 }],
  ['"auto" cuts off a little to fill the room', almost, whole, 'auto', whole, { x: 0, y: 0.05, w: 1, h: 0.9 }, whole],
  ['"auto" leaves out black edges', room, black, 'auto', whole, black, whole],
  ['black edges in a chosen part stay', room, black, 'auto', left, left, { x: 0.25, y: 0, w: 0.5, h: 1 }],
] as const)('%s', (_what, picture, content, fit, area, crop, place) => {
  const framing: Framing = { fit, ...area }
  // Floating point gives slightly less than 0.05 for (1 - 0.9) / 2, so both sides are compared at
  // six places.
  const rounded = (_key: string, value: unknown) => (typeof value === 'number' ? Number(value.toFixed(6)) : value)
  const framed: unknown = JSON.parse(JSON.stringify(frame(picture, content, framing, room), rounded))
  expect(framed).toEqual({ crop, place })
})
