/**
 * Converts between the cells of a role-play map and points of the screen. Cells are counted row by row; odd rows of hexagons
 * are shifted by half a cell.
 */
import type { Grid } from '../../../games/model/objects'
import type { Point } from '../../../toolkit/point'
import { hexRowStep } from '../pieces/board_grid'

export class MapGeometry {
  /** `grid` has the size of a cell on the table. `scale` converts it to the size on the screen. */
  constructor(
    readonly grid: Grid,
    readonly scale: number,
  ) {}

  get cellSize() {
    return this.grid.cell * this.scale
  }

  get size() {
    const { cols, rows, hex } = this.grid
    const size = this.cellSize
    return hex
      ? { width: (cols + 0.5) * size, height: ((rows - 1) * hexRowStep + 1) * size }
      : { width: cols * size, height: rows * size }
  }

  #place(cell: number) {
    const { cols } = this.grid
    return { column: cell % cols, row: Math.floor(cell / cols) }
  }

  centre(cell: number): Point {
    const { column, row } = this.#place(cell)
    const size = this.cellSize
    return this.grid.hex
      ? { x: (column + (row % 2 === 0 ? 0.5 : 1)) * size, y: (row * hexRowStep + 0.5) * size }
      : { x: (column + 0.5) * size, y: (row + 0.5) * size }
  }

  /** Undefined beside the map. */
  cellAt({ x, y }: Point) {
    const { hex, cols, rows } = this.grid
    const size = this.cellSize
    const near = { column: Math.floor(x / size), row: Math.floor(y / (hex ? size * hexRowStep : size)) }
    const isThere = (column: number, row: number) => column >= 0 && column < cols && row >= 0 && row < rows
    if (!hex) return isThere(near.column, near.row) ? near.row * cols + near.column : undefined

    // hexagons overlap the rows and columns beside them, so the point may belong to a neighbour of this cell
    let nearest: number | undefined
    let least = size
    for (let row = near.row - 1; row <= near.row + 1; row++) {
      for (let column = near.column - 1; column <= near.column + 1; column++) {
        if (!isThere(column, row)) continue
        const centre = this.centre(row * cols + column)
        const distance = Math.hypot(x - centre.x, y - centre.y)
        if (distance >= least) continue
        least = distance
        nearest = row * cols + column
      }
    }
    return nearest
  }

  /** Counted in cells; a diagonal step is one. */
  distance(one: number, other: number) {
    const from = this.#place(one)
    const to = this.#place(other)
    const down = to.row - from.row
    if (!this.grid.hex) return Math.max(Math.abs(to.column - from.column), Math.abs(down))
    // with slanted columns, each step to a neighbour changes exactly two of the three numbers below by one
    const slanted = ({ column, row }: typeof from) => column - Math.floor(row / 2)
    const right = slanted(to) - slanted(from)
    return (Math.abs(right) + Math.abs(down) + Math.abs(right + down)) / 2
  }
}
