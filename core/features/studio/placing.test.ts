/*
 * Checks how wished places and crops become possible ones. Picture and camera are both 16:9 here,
 * so a camera of size 0.2 takes a fifth of the picture's width and of its height. Its `x` and `y`
 * are its middle.
 */
import { expect, test } from 'vitest'
import type { PlaceView } from '../../../src/core_bridge/core'
import { correctedFraming, correctedPlace } from './placing'

const before: PlaceView = {
  x: 0.5,
  y: 0.5,
  size: 0.2,
  shape: 'rect',
  border: false,
  borderRgb: 0,
  mirror: false,
  visible: true,
  corner: '',
}
/**
 * `place` is a wish without snapping, as during a drag; `drop` is one with it.
 */
const place = (wish: Partial<PlaceView>) => correctedPlace({ ...before, ...wish }, before, 16 / 9, false)
const drop = (wish: Partial<PlaceView>, from = before) => correctedPlace({ ...from, ...wish }, from, 16 / 9, true)

const near = (x: number, y: number) => ({ x: expect.closeTo(x), y: expect.closeTo(y) })

test('a camera that is dropped near a corner lies in it, and stays there however large it becomes', () => {
  // The left edge is at 0.04 and the gap below is 0.05, both within 0.04 of the margin of 0.02.
  // The middle moves to 0.02 + 0.1 = 0.12.
  expect(drop({ x: 0.14, y: 0.85 })).toMatchObject({ corner: 'bottom-left', ...near(0.12, 0.88) })
  const whileDragged = place({ x: 0.14, y: 0.85 })
  expect(whileDragged).toMatchObject({ corner: '', ...near(0.14, 0.85) })
  expect(drop({}, whileDragged)).toMatchObject({ corner: 'bottom-left' })
  expect(drop({ x: 0.3, y: 0.85 })).toMatchObject({ corner: '' })
  const inCorner = place({ corner: 'top-right' })
  expect(inCorner).toMatchObject(near(0.88, 0.12))
  expect(drop({ size: 0.4, corner: '' }, inCorner)).toMatchObject({ corner: 'top-right', ...near(0.78, 0.22) })
  // a round camera is as high as it is wide, though the picture isn't
  expect(place({ shape: 'circle', corner: 'top-left' }).y).toBeCloseTo(0.02 + (0.2 * 16) / 9 / 2)
})

test('impossible places and crops are corrected', () => {
  // `x` is limited to 1, then to 0.75, where half of the camera's width still fits.
  expect(place({ x: 7, y: Number.NaN, size: 3 })).toMatchObject({ ...near(0.75, 0.25), size: 0.5 })
  expect(correctedFraming({ fit: 'fit', x: 0.9, y: -1, w: 0, h: Number.NaN })).toEqual({
    fit: 'fit',
    x: 0.8,
    y: 0,
    w: 0.2,
    h: 0.2,
  })
})
