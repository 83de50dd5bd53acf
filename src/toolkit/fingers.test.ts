import { expect, test } from 'vitest'
import { Fingers } from './fingers'

test('a finger that trembles moves nothing, and two fingers that move apart zoom in between them', () => {
  const fingers = new Fingers()
  fingers.touch(1, { x: 10, y: 10 })
  expect(fingers.drag(1, { x: 12, y: 11 }, false)).toBeUndefined()
  expect(fingers.drag(1, { x: 20, y: 10 }, false)).toEqual({
    x: 10,
    y: 0,
    zoom: 1,
    middle: { x: 20, y: 10, spread: 0 },
  })
  fingers.touch(2, { x: 40, y: 10 })
  expect(fingers.drag(2, { x: 60, y: 10 }, true)).toMatchObject({ x: 10, y: 0, zoom: 2, middle: { x: 40, y: 10 } })
  fingers.release(1)
  expect(fingers.drag(1, { x: 90, y: 90 }, true)).toBeUndefined()
})
