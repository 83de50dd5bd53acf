/*
 * Checks the conversion between cells and points, and the counting of steps, on a square and a
 * hexagonal map of the same size, 12 by 8 cells.
 */
import { expect, test } from 'vitest'
import { MapGeometry } from './map_geometry'

/**
 * A cell of 50 at a scale of 0.8 is 40 wide on the screen, so cell 13, which is column 1 of row 1,
 * has its centre at 1.5 * 40 = 60.
 */
const squares = new MapGeometry({ hex: false, cell: 50, cols: 12, rows: 8 }, 0.8)
const hexagons = new MapGeometry({ hex: true, cell: 50, cols: 12, rows: 8 }, 0.8)

test('every cell is found at its centre, and none beside the map', () => {
  expect(squares.centre(13)).toEqual({ x: 60, y: 60 })
  expect(hexagons.centre(12).x).toBe(40)
  expect(hexagons.centre(12).y).toBeCloseTo(54.64)
  for (const map of [squares, hexagons]) {
    for (let cell = 0; cell < 96; cell++) expect(map.cellAt(map.centre(cell))).toBe(cell)
    expect(map.cellAt({ x: -45, y: 20 })).toBeUndefined()
    expect(map.cellAt({ x: 20, y: 400 })).toBeUndefined()
  }
})

test('distances count steps from cell to cell', () => {
  expect([squares.distance(0, 25), squares.distance(0, 3)]).toEqual([2, 3])
  // two rows below the first hexagon, the one to the right is just as far away
  expect([12, 13, 24, 25, 26, 3].map((cell) => hexagons.distance(0, cell))).toEqual([1, 2, 2, 2, 3, 3])
})
