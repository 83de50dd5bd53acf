/** Finds a place on the table for a card that wasn't dragged anywhere, so that it doesn't partly cover other cards or decks. */
import type { Obj } from '../../../games/model/objects'
import type { Point } from '../../../toolkit/point'
import { cardSize } from '../pieces/object_face'

const gap = 16
/** How far apart the centres of two cards are if they lie side by side. */
export const cardStep: Point = { x: cardSize.width + gap, y: cardSize.height + gap }

/**
 * `from`, or the next free place in the given direction. A card may lie exactly on another one, so cards that are played one
 * after the other form a pile.
 */
export const clearPlace = (objects: Iterable<Obj>, from: Point, along: 'x' | 'y'): Point => {
  const place = { ...from }
  const cards = [...objects].filter(({ kind }) => kind.t === 'card' || kind.t === 'deck')
  const isCovered = ({ x, y, kind }: Obj) => {
    const isExactlyBelow = x === place.x && y === place.y && kind.t === 'card'
    return !isExactlyBelow && Math.abs(x - place.x) < cardStep.x && Math.abs(y - place.y) < cardStep.y
  }
  for (let covered = cards.find(isCovered); covered; covered = cards.find(isCovered))
    place[along] = Math.ceil(covered[along] + cardStep[along])
  return place
}
