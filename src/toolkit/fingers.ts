/** Fingers on something that one of them moves and two of them zoom; the wheel zooms it too. */
import { distance, type Point, pointOf } from './point'

/** A hand that holds still moves this much. */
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

  /** What a finger does that has moved; nothing before it has gone some way, unless they are `moving` it already. */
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

/** Zooms with the wheel until the answer is called. React's own wheel events can't keep the window from zooming. */
export const followWheel = (element: HTMLElement | null, zoom: (factor: number, at: Point) => void) => {
  const turn = (event: WheelEvent) => {
    event.preventDefault()
    zoom(Math.exp(-event.deltaY / 400), pointOf(event))
  }
  element?.addEventListener('wheel', turn, { passive: false })
  return () => element?.removeEventListener('wheel', turn)
}
