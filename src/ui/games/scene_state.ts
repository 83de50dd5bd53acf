/**
 * Which part of a table is visible, since a table may be larger than its place on the screen. This changes with every move of a
 * finger, so it is written directly to the element instead of drawing the view again.
 */
import { Fingers } from '../../toolkit/fingers'
import type { Point } from '../../toolkit/point'
import { type Area, unionOf } from './felt_area'

const smallest = 0.3
const largest = 3
/** If the whole table could only be shown smaller than this, just the part with objects is shown. */
const readable = 0.6
/** How far the table can be moved beyond its edges, in its own units. */
const margin = 400

/** Limits a value to the range between two others, whichever of them is larger. */
const within = (value: number, one: number, other: number) =>
  Math.min(Math.max(one, other), Math.max(Math.min(one, other), value))

export class SceneState {
  viewport: HTMLElement | null = null
  content: HTMLElement | null = null
  /** The whole table. */
  felt: Area = { x: 0, y: 0, width: 1, height: 1 }
  /** The part of the table in which objects lie. */
  occupied: Area | undefined
  /** The part that `lookAt` was asked to show; undefined for the whole table. */
  #chosen: Area | undefined
  #scale = 1
  /** Where the table's origin is in the viewport, in pixels. */
  #x = 0
  #y = 0
  /** The chosen part is kept in view when the window's size changes. False once the person has moved or zoomed the table. */
  #isFitted = true
  #isMoving = false
  readonly #fingers = new Fingers()

  /** Converts a point of the window to a point of the table. */
  sceneAt({ x, y }: Point): Point {
    const { left = 0, top = 0 } = this.viewport?.getBoundingClientRect() ?? {}
    return { x: (x - left - this.#x) / this.#scale, y: (y - top - this.#y) / this.#scale }
  }

  /** The point of the table in the middle of the screen. */
  get middle() {
    const { left = 0, top = 0, width = 0, height = 0 } = this.viewport?.getBoundingClientRect() ?? {}
    return this.sceneAt({ x: left + width / 2, y: top + height / 2 })
  }

  contains({ x, y }: Point) {
    const edges = this.viewport?.getBoundingClientRect()
    return edges !== undefined && x >= edges.left && x <= edges.right && y >= edges.top && y <= edges.bottom
  }

  /** Shows a part of the table in the middle of the screen. It may be made smaller, but not larger. */
  lookAt(part: Area | undefined) {
    this.#chosen = part
    this.#isFitted = true
    this.fit()
  }

  /** Makes a new object visible, unless the person has moved or zoomed the table. */
  include(part: Area) {
    if (this.#isFitted && !this.#isVisible(part)) this.lookAt(unionOf(this.#chosen ?? this.felt, part))
  }

  #isVisible({ x, y, width, height }: Area) {
    const { clientWidth = 0, clientHeight = 0 } = this.viewport ?? {}
    const [left, top] = [x * this.#scale + this.#x, y * this.#scale + this.#y]
    const [right, bottom] = [left + width * this.#scale, top + height * this.#scale]
    return left >= 0 && top >= 0 && right <= clientWidth && bottom <= clientHeight
  }

  /** Fits the chosen part into the viewport again, unless the person has moved or zoomed the table. */
  fit() {
    if (!this.viewport || !this.#isFitted) return
    const { clientWidth, clientHeight } = this.viewport
    const scaleOf = (part: Area) => Math.min(1, clientWidth / part.width, clientHeight / part.height)
    const part = this.#chosen ?? (scaleOf(this.felt) < readable ? this.occupied : undefined) ?? this.felt
    const { x, y, width, height } = part
    this.#scale = scaleOf(part)
    this.#x = Math.max(0, (clientWidth - width * this.#scale) / 2) - x * this.#scale
    this.#y = Math.max(0, (clientHeight - height * this.#scale) / 2) - y * this.#scale
    this.#apply()
  }

  /** The table stays in place at this point of the window, or in the middle if there is none. */
  zoomBy(factor: number, at?: Point) {
    if (!this.viewport) return
    const { left, top, width, height } = this.viewport.getBoundingClientRect()
    const x = at ? at.x - left : width / 2
    const y = at ? at.y - top : height / 2
    const scale = within(this.#scale * factor, smallest, largest)
    const grown = scale / this.#scale
    this.#scale = scale
    this.#moveTo(x - (x - this.#x) * grown, y - (y - this.#y) * grown)
  }

  touch(finger: number, at: Point) {
    this.#fingers.touch(finger, at)
  }

  /** Returns whether the table moves with the finger. The finger has to go some way first. */
  drag(finger: number, at: Point) {
    const movement = this.#fingers.drag(finger, at, this.#isMoving)
    if (!movement) return false
    this.#isMoving = true
    this.#moveTo(this.#x + movement.x, this.#y + movement.y)
    if (movement.zoom !== 1) this.zoomBy(movement.zoom, movement.middle)
    return true
  }

  release(finger: number) {
    this.#fingers.release(finger)
    this.#isMoving = this.#fingers.count > 0
  }

  #moveTo(x: number, y: number) {
    if (!this.viewport) return
    const { clientWidth, clientHeight } = this.viewport
    const { felt } = this
    const limited = (origin: number, feltStart: number, feltLength: number, viewportLength: number) => {
      const feltEnd = feltStart + feltLength
      return within(origin, (margin - feltStart) * this.#scale, viewportLength - (feltEnd + margin) * this.#scale)
    }
    this.#isFitted = false
    this.#x = limited(x, felt.x, felt.width, clientWidth)
    this.#y = limited(y, felt.y, felt.height, clientHeight)
    this.#apply()
  }

  #apply() {
    if (this.content) this.content.style.transform = `translate(${this.#x}px, ${this.#y}px) scale(${this.#scale})`
  }
}
