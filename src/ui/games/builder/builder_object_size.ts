/** How much room things take on the builder's table, where hands lie too. */
import type { Kind, Obj } from '../../../games/model/objects'
import { canvasObjectSize } from '../pieces/object_face'

export const handSize = { width: 260, height: 90 }

export const builderObjectSize = (kind: Kind) => (kind.t === 'hand' ? handSize : canvasObjectSize(kind))

const margin = 24
/** Of the bar with the seats, which lies over the table. */
const barHeight = 90

/** The part of the table where anything lies. */
export const occupied = (objects: readonly Obj[]) => {
  if (objects.length === 0) return undefined
  const boxes = objects.map(({ x, y, kind }) => {
    const { width, height } = builderObjectSize(kind)
    return { left: x - width / 2, right: x + width / 2, top: y - height / 2, bottom: y + height / 2 }
  })
  const left = Math.min(...boxes.map((box) => box.left)) - margin
  const top = Math.min(...boxes.map((box) => box.top)) - margin
  const width = Math.max(...boxes.map((box) => box.right)) + margin - left
  const height = Math.max(...boxes.map((box) => box.bottom)) + margin - top
  return { x: left, y: top, width, height: height + barHeight }
}
