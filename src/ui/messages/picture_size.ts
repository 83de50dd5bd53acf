/** The room that a picture takes before it has come: it fits into a square and is never enlarged. */
import type { CSSProperties } from 'react'

/** Claimed sizes may be anything; less than this can't be seen or pressed. */
const leastSide = 24

const within = (length: number, mostSide: number) => Math.max(leastSide, Math.min(length, mostSide))

/** A missing size, 0, counts as the largest one. */
export const sizeFor = (width: number, height: number, mostSide: number): CSSProperties => {
  const fullWidth = width || mostSide
  const fullHeight = height || mostSide
  const scale = Math.min(1, mostSide / fullWidth, mostSide / fullHeight)
  const shownWidth = within(fullWidth * scale, mostSide)
  return { width: shownWidth, aspectRatio: `${shownWidth} / ${within(fullHeight * scale, mostSide)}` }
}
