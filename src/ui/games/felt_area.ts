/** Computes the area that objects cover on a table. The felt is made large enough for all of them. */
import type { Obj } from '../../games/model/objects'
import type { Point } from '../../toolkit/point'
import type { Size } from '../../toolkit/use_size'
import { canvasObjectSize } from './pieces/object_face'

export type Area = Point & Size

/** The felt's size while few objects are on it. */
const smallestFelt: Area = { x: 0, y: 0, width: 1000, height: 640 }
/** Free space around each object. */
const border = 50

/** The smallest area that contains both. */
export const unionOf = (one: Area, other: Area): Area => {
  const x = Math.min(one.x, other.x)
  const y = Math.min(one.y, other.y)
  return {
    x,
    y,
    width: Math.max(one.x + one.width, other.x + other.width) - x,
    height: Math.max(one.y + one.height, other.y + other.height) - y,
  }
}

/** Whether an object lies on the felt. Hands are shown beside the felt, and fog belongs to its board. */
export const liesOnFelt = ({ kind }: Obj) => kind.t !== 'hand' && kind.t !== 'fog'

const areaOf = ({ x, y, kind }: Obj): Area => {
  const size = canvasObjectSize(kind)
  const width = size.width + 2 * border
  const height = size.height + 2 * border
  return { x: x - width / 2, y: y - height / 2, width, height }
}

/** The area in which objects lie; undefined if there are none. */
export const occupiedArea = (objects: readonly Obj[]): Area | undefined => {
  const [first, ...others] = objects.filter(liesOnFelt).map(areaOf)
  return first && others.reduce(unionOf, first)
}

export const feltAround = (objects: readonly Obj[]) =>
  objects.filter(liesOnFelt).map(areaOf).reduce(unionOf, smallestFelt)
