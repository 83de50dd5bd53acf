/** Moving and zooming something with one or two fingers, and zooming it with the wheel. */
import { distance, type Point, pointOf } from './point'

/** A finger that holds still may move by this many pixels. */
export const tremble = 4

export class Fingers {
  readonly #places = new Map<number, Point>()

  get count() {
    return this.#places.size
  }

  touch(finger: number, at: Point) {
    this.#places.set(finger, at)
  }

  release(finger: number) {
    this.#places.delete(finger)
  }

  /**
   * Returns how far a finger's movement moves and zooms the content. Undefined until the finger has moved more than a tremble,
   * unless the fingers are `moving` the content already.
   */
  drag(finger: number, at: Point, moving: boolean) {
    const start = this.#places.get(finger)
    if (!start || (!moving && distance(start, at) < tremble)) return undefined
    const before = this.#grip()
    this.#places.set(finger, at)
    const after = this.#grip()
    const zoom = before.spread > 0 ? after.spread / before.spread : 1
    return { x: after.x - before.x, y: after.y - before.y, zoom, middle: after }
  }

  /** The middle between the fingers, and how far they are apart. */
  #grip() {
    const [first = { x: 0, y: 0 }, second = first] = this.#places.values()
    return { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2, spread: distance(first, second) }
  }
}

/**
 * Calls `zoom` when the wheel turns. Returns a function that ends this. React's own wheel events can't be used, because they
 * can't prevent the window from zooming.
 */
export const followWheel = (element: HTMLElement | null, zoom: (factor: number, at: Point) => void) => {
  const turn = (event: WheelEvent) => {
    event.preventDefault()
    zoom(Math.exp(-event.deltaY / 400), pointOf(event))
  }
  element?.addEventListener('wheel', turn, { passive: false })
  return () => element?.removeEventListener('wheel', turn)
}
