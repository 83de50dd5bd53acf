/** Computes where the camera is in the studio's picture, and which part of a source is shown. Corrects impossible values. */
import type { FramingView, PlaceView } from '../../../src/core_bridge/core'
import type { Area } from '../../page/media/framing'

const pictureAspect = 16 / 9
/** Distance between the camera and the picture's edges, as a fraction of the picture's width or height. */
const margin = 0.02
/** A camera that is no further than this from its place in a corner snaps there. */
const snapsWithin = 0.04
const leastCameraSize = 0.1
const mostCameraSize = 0.5
const leastCrop = 0.2

/** `NaN` counts as 0. */
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value || 0))

/** The camera's area in the picture. Round cameras are as high as they are wide. */
export const cameraArea = ({ x, y, size, shape }: PlaceView, cameraAspect: number): Area => {
  const h = Math.min(1, (size * pictureAspect) / (shape === 'circle' ? 1 : cameraAspect))
  return { x: within(x - size / 2, 0, 1 - size), y: within(y - h / 2, 0, 1 - h), w: size, h }
}

const inCorner = (corner: string, { w, h }: Area) => ({
  x: corner.endsWith('left') ? margin + w / 2 : 1 - margin - w / 2,
  y: corner.startsWith('top') ? margin + h / 2 : 1 - margin - h / 2,
})

const cornerNear = ({ x, y, w, h }: Area): PlaceView['corner'] => {
  const isNear = (distance: number) => Math.abs(distance - margin) <= snapsWithin
  const horizontal = isNear(x) ? 'left' : isNear(1 - x - w) ? 'right' : undefined
  const vertical = isNear(y) ? 'top' : isNear(1 - y - h) ? 'bottom' : undefined
  return horizontal && vertical ? `${vertical}-${horizontal}` : ''
}

/**
 * Corrects the place that the person wants for the camera. In a corner it stays there when its size changes, until it is moved.
 */
export const correctedPlace = (wish: PlaceView, before: PlaceView, cameraAspect: number, snaps: boolean): PlaceView => {
  const size = within(wish.size, leastCameraSize, mostCameraSize)
  const place = { ...wish, size, x: within(wish.x, 0, 1), y: within(wish.y, 0, 1) }
  const area = cameraArea(place, cameraAspect)
  const isMoved = wish.x !== before.x || wish.y !== before.y
  const corner = wish.corner || (!isMoved && before.corner) || (snaps && cornerNear(area)) || ''
  const middle = corner ? inCorner(corner, area) : { x: area.x + area.w / 2, y: area.y + area.h / 2 }
  return { ...place, ...middle, corner }
}

export const correctedFraming = ({ fit, x, y, w, h }: FramingView): FramingView => {
  const [width, height] = [within(w, leastCrop, 1), within(h, leastCrop, 1)]
  return { fit, w: width, h: height, x: within(x, 0, 1 - width), y: within(y, 0, 1 - height) }
}
