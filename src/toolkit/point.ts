/** A point of the window, such as the position of the pointer or of a menu. */
import type { MouseEvent } from 'react'

export interface Point {
  readonly x: number
  readonly y: number
}

export const pointOf = ({ clientX: x, clientY: y }: { readonly clientX: number; readonly clientY: number }): Point => ({
  x,
  y,
})

export const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y)

/** For `onContextMenu`: opens something at the pointer instead of the browser's own menu. */
export const atPointer = (open: (at: Point) => void) => (event: MouseEvent) => {
  event.preventDefault()
  open(pointOf(event))
}
