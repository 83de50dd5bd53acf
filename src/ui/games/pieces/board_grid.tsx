/** Draws the squares or hexagons of a board over its whole width. */
import { memo } from 'react'
import type { Grid } from '../../../games/model/objects'
import style from './board_grid.module.css'

/** The distance between two rows of hexagons, as a share of a hexagon's width. */
export const hexRowStep = 0.866

const corners = [-90, -30, 30, 90, 150, 210].map((degrees) => {
  const angle = (degrees * Math.PI) / 180
  return [Math.cos(angle) / Math.sqrt(3), Math.sin(angle) / Math.sqrt(3)] as const
})

/** A hexagon that stands on a corner; `width` is the distance between two of its sides. */
export const hexPath = (x: number, y: number, width: number) =>
  `M${corners.map(([right, down]) => `${(x + right * width).toFixed(2)} ${(y + down * width).toFixed(2)}`).join('L')}Z`

/** Odd rows are shifted by half a cell, so their last cell is cut off at the edge of the board. */
const hexagons = ({ cols, rows }: Grid, cell: number) =>
  Array.from({ length: cols * rows }, (_, at) => {
    const row = Math.floor(at / cols)
    const shift = row % 2 === 0 ? 0 : 0.5
    return hexPath(((at % cols) + shift + 0.5) * cell, (row * hexRowStep + 0.5) * cell, cell)
  }).join('')

const lines = ({ cols, rows }: Grid, cell: number, width: number, height: number) =>
  [
    ...Array.from({ length: cols + 1 }, (_, at) => `M${at * cell} 0V${height}`),
    ...Array.from({ length: rows + 1 }, (_, at) => `M0 ${at * cell}H${width}`),
  ].join('')

interface BoardGridProps {
  readonly grid: Grid
  /** The size of the whole board. */
  readonly width: number
  readonly height: number
}

export const BoardGrid = memo(({ grid, width, height }: BoardGridProps) => {
  const cell = width / grid.cols
  return (
    <svg className={style.grid} width={width} height={height} aria-hidden="true">
      <path d={grid.hex ? hexagons(grid, cell) : lines(grid, cell, width, height)} />
    </svg>
  )
})
