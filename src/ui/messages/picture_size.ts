/** The size of a picture, known before the picture is loaded. It fits into a square, and is never enlarged. */
import type { CSSProperties } from 'react'

/** The size comes from the sender, and could be too small to be seen or clicked. */
const leastSide = 24

const within = (length: number, mostSide: number) => Math.max(leastSide, Math.min(length, mostSide))

/** A width or height of 0 is unknown, and counts as `mostSide`. */
export const sizeFor = (width: number, height: number, mostSide: number): CSSProperties => {
  const fullWidth = width || mostSide
  const fullHeight = height || mostSide
  const scale = Math.min(1, mostSide / fullWidth, mostSide / fullHeight)
  const shownWidth = within(fullWidth * scale, mostSide)
  return { width: shownWidth, aspectRatio: `${shownWidth} / ${within(fullHeight * scale, mostSide)}` }
}
