/** Moving and zooming something with one or two fingers, and zooming it with the wheel. */
import { distance, type Point, pointOf } from './point'

/** Fewer pixels don't count as dragging: a finger that is held still trembles that much. */
export const minDragPixels = 4

export class Fingers {
  readonly #points = new Map<number, Point>()

  get count() {
    return this.#points.size
  }

  touch(finger: number, at: Point) {
    this.#points.set(finger, at)
  }

  release(finger: number) {
    this.#points.delete(finger)
  }

  /**
   * Returns how far a finger's movement moves and zooms the content. Undefined until the finger has moved by `minDragPixels`,
   * unless the content is moving already.
   */
  drag(finger: number, at: Point, isMoving: boolean) {
    const start = this.#points.get(finger)
    if (!start || (!isMoving && distance(start, at) < minDragPixels)) return undefined
    const before = this.#grip()
    this.#points.set(finger, at)
    const after = this.#grip()
    const zoom = before.spread > 0 ? after.spread / before.spread : 1
    return { x: after.x - before.x, y: after.y - before.y, zoom, middle: after }
  }

  /** The middle between the fingers, and how far they are apart. */
  #grip() {
    const [first = { x: 0, y: 0 }, second = first] = this.#points.values()
    return { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2, spread: distance(first, second) }
  }
}

/** The wheel zooms by a factor of 2.7 when it has turned by this many pixels. */
const wheelPixels = 400

/**
 * Calls `zoom` when the wheel turns. Returns a function that ends this. React's own wheel events can't be used, because they
 * can't prevent the window from zooming.
 */
export const followWheel = (element: HTMLElement | null, zoom: (factor: number, at: Point) => void) => {
  const turn = (event: WheelEvent) => {
    event.preventDefault()
    zoom(Math.exp(-event.deltaY / wheelPixels), pointOf(event))
  }
  element?.addEventListener('wheel', turn, { passive: false })
  return () => element?.removeEventListener('wheel', turn)
}
