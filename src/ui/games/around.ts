/** How much of a table things take: the felt reaches as far as they lie. */
import type { Obj } from '../../games/model/objects'
import type { Point } from '../../toolkit/point'
import type { Size } from '../../toolkit/use_size'
import { canvasObjectSize } from './pieces/object_face'

export type Area = Point & Size

/** Of a table on which little lies. */
const smallestFelt: Area = { x: 0, y: 0, width: 1000, height: 640 }
/** Free room around what lies on it. */
const border = 50

/** The least area with both in it. */
export const together = (one: Area, other: Area): Area => {
  const x = Math.min(one.x, other.x)
  const y = Math.min(one.y, other.y)
  return {
    x,
    y,
    width: Math.max(one.x + one.width, other.x + other.width) - x,
    height: Math.max(one.y + one.height, other.y + other.height) - y,
  }
}

/** Hands lie before their people, and fog on its board. */
export const hasPlace = ({ kind }: Obj) => kind.t !== 'hand' && kind.t !== 'fog'

const areaOf = ({ x, y, kind }: Obj): Area => {
  const size = canvasObjectSize(kind)
  const width = size.width + 2 * border
  const height = size.height + 2 * border
  return { x: x - width / 2, y: y - height / 2, width, height }
}

/** The part of the table where anything lies; nothing as long as it is empty. */
export const occupied = (objects: readonly Obj[]): Area | undefined => {
  const [first, ...others] = objects.filter(hasPlace).map(areaOf)
  return first && others.reduce(together, first)
}

export const feltAround = (objects: readonly Obj[]) =>
  objects.filter(hasPlace).map(areaOf).reduce(together, smallestFelt)
