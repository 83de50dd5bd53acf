/** Draws the ground of a role-play map: its cells, the fog, the cells under the brush, pings and the ruler. */
import { useEffect, useRef } from 'react'
import { hexPath } from '../pieces/board_grid'
import type { MapGeometry } from './map_geometry'

interface MapPaintingProps {
  readonly geometry: MapGeometry
  /** Cells that are hidden from players. For the game master, the fog is transparent. */
  readonly fog: ReadonlySet<number>
  readonly youGm: boolean
  /** Cells that the brush is about to hide or reveal. */
  readonly brush: ReadonlySet<number>
  readonly brushHides: boolean
  readonly pings: readonly number[]
  /** The cells at both ends of the ruler. */
  readonly measureFrom: number | undefined
  readonly measureTo: number | undefined
}

const wall = '#3a3024'
const floor = '#7a6a4f'
const dark = '#0b0c0e'
const light = '#3ddc97'
const ruler = '#f2c94c'

/** The walls of the built-in map. */
const isWall = (column: number, row: number) => row === 2 || column === 0 || (column === 11 && row >= 3 && row <= 5)

const paint = (context: CanvasRenderingContext2D, map: MapPaintingProps) => {
  const { geometry, fog, youGm, brush, brushHides, pings, measureFrom, measureTo } = map
  const { grid, cellSize: size } = geometry
  const square = (cell: number, side: number) => {
    const { x, y } = geometry.centre(cell)
    return new Path2D(`M${x - side / 2} ${y - side / 2}h${side}v${side}h${-side}Z`)
  }
  const shape = (cell: number, side: number) => {
    const { x, y } = geometry.centre(cell)
    return grid.hex ? new Path2D(hexPath(x, y, side)) : square(cell, side)
  }

  context.strokeStyle = 'rgb(0 0 0 / 25%)'
  for (let cell = 0; cell < grid.cols * grid.rows; cell++) {
    const path = shape(cell, size)
    context.fillStyle = isWall(cell % grid.cols, Math.floor(cell / grid.cols)) ? wall : floor
    context.fill(path)
    context.stroke(path)
  }

  context.fillStyle = dark
  context.globalAlpha = youGm ? 0.86 : 1
  // a little larger than the cells, so that no seams are visible between them
  for (const cell of fog) context.fill(shape(cell, size + 1))

  context.fillStyle = brushHides ? dark : light
  context.globalAlpha = 0.35
  // the brush is square, on hexagons too
  for (const cell of brush) context.fill(square(cell, size))

  context.globalAlpha = 1
  context.lineWidth = 3
  context.fillStyle = light
  context.strokeStyle = light
  for (const cell of pings) {
    const { x, y } = geometry.centre(cell)
    const circle = (radius: number) => {
      context.beginPath()
      context.arc(x, y, radius, 0, 2 * Math.PI)
    }
    circle(size * 0.6)
    context.stroke()
    circle(size * 0.15)
    context.fill()
  }

  if (measureFrom === undefined || measureTo === undefined || measureFrom === measureTo) return
  const from = geometry.centre(measureFrom)
  const to = geometry.centre(measureTo)
  context.strokeStyle = ruler
  context.lineCap = 'round'
  context.beginPath()
  context.moveTo(from.x, from.y)
  context.lineTo(to.x, to.y)
  context.stroke()
}

export const MapPainting = (map: MapPaintingProps) => {
  const canvas = useRef<HTMLCanvasElement>(null)
  const { width, height } = map.geometry.size
  useEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    const pixelRatio = window.devicePixelRatio
    context.canvas.width = width * pixelRatio
    context.canvas.height = height * pixelRatio
    context.scale(pixelRatio, pixelRatio)
    paint(context, map)
  })
  return <canvas ref={canvas} style={{ display: 'block', width, height }} />
}
