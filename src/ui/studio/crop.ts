/** The part of the source that fills the picture, in shares of the source's width and height. */
import type { FramingView } from '../../core_bridge/core'

export type Crop = Pick<FramingView, 'x' | 'y' | 'w' | 'h'>

/** What can be dragged: an edge, or the whole part. */
export type Handle = 'left' | 'right' | 'top' | 'bottom' | 'pan'

export const mostZoom = 5
const smallest = 1 / mostZoom

/** If `least` is above `most`, returns `least`. */
export const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))

export const zoomOf = ({ w, h }: Crop) => 1 / Math.max(w, h)

/** Keeps the middle and the proportions, as far as the source reaches. */
export const zoomTo = (crop: Crop, zoom: number): Crop => {
  const { x, y, w, h } = crop
  const factor = zoomOf(crop) / zoom
  const width = within(w * factor, smallest, 1)
  const height = within(h * factor, smallest, 1)
  return {
    x: within(x + (w - width) / 2, 0, 1 - width),
    y: within(y + (h - height) / 2, 0, 1 - height),
    w: width,
    h: height,
  }
}

/** A left or top edge that comes too close to the opposite one pushes it along. A right or bottom edge stops there. */
const cropFromEdges = (left: number, top: number, right: number, bottom: number): Crop => {
  const x = within(left, 0, 1 - smallest)
  const y = within(top, 0, 1 - smallest)
  return { x, y, w: within(right, x + smallest, 1) - x, h: within(bottom, y + smallest, 1) - y }
}

const panBy = ({ x, y, w, h }: Crop, dx: number, dy: number): Crop => ({
  x: within(x + dx, 0, 1 - w),
  y: within(y + dy, 0, 1 - h),
  w,
  h,
})

/** Moves one edge, or with "pan" the whole part. */
export const moveHandle = (handle: Handle, crop: Crop, dx: number, dy: number): Crop => {
  if (handle === 'pan') return panBy(crop, dx, dy)
  const { x, y, w, h } = crop
  const moved = (edge: Handle, distance: number) => (edge === handle ? distance : 0)
  return cropFromEdges(
    x + moved('left', dx),
    y + moved('top', dy),
    x + w + moved('right', dx),
    y + h + moved('bottom', dy),
  )
}
