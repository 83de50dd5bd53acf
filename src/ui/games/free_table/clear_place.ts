/** Where a card is laid that nobody put anywhere: it covers no other one by half, and no deck. */
import type { Obj } from '../../../games/model/objects'
import type { Point } from '../../../toolkit/point'
import { cardSize } from '../pieces/object_face'

const gap = 16
export const room: Point = { x: cardSize.width + gap, y: cardSize.height + gap }

/** There, or further along. Cards that are laid one after the other make a pile. */
export const clearPlace = (objects: Iterable<Obj>, from: Point, along: 'x' | 'y'): Point => {
  const place = { ...from }
  const cards = [...objects].filter(({ kind }) => kind.t === 'card' || kind.t === 'deck')
  const isCovered = ({ x, y, kind }: Obj) => {
    const isUnder = x === place.x && y === place.y && kind.t === 'card'
    return !isUnder && Math.abs(x - place.x) < room.x && Math.abs(y - place.y) < room.y
  }
  for (let next = cards.find(isCovered); next; next = cards.find(isCovered))
    place[along] = Math.ceil(next[along] + room[along])
  return place
}
