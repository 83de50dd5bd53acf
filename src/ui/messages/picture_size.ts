/** The size of a picture, known before the picture is loaded. It fits into a square, and is never enlarged. */
import type { CSSProperties } from 'react'

/** The size comes from the sender, and could be too small to be seen or clicked. */
const minSide = 24

const clamp = (length: number, maxSide: number) => Math.max(minSide, Math.min(length, maxSide))

/** A width or height of 0 is unknown, and counts as `maxSide`. */
export const sizeFor = (width: number, height: number, maxSide: number): CSSProperties => {
  const fullWidth = width || maxSide
  const fullHeight = height || maxSide
  const scale = Math.min(1, maxSide / fullWidth, maxSide / fullHeight)
  const shownWidth = clamp(fullWidth * scale, maxSide)
  return { width: shownWidth, aspectRatio: `${shownWidth} / ${clamp(fullHeight * scale, maxSide)}` }
}
