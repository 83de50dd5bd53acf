/** Dragging a thing on a table: it follows the pointer by itself, and whoever owns it hears of it. */
import { type PointerEvent, useRef } from 'react'
import { type Point, pointOf } from '../../toolkit/point'
import { type SceneState, tremble } from './scene_state'

interface DragProps {
  readonly scene: SceneState
  /** Of its centre; what can't be moved has none. */
  readonly at: Point | undefined
  readonly onMove: (to: Point) => void
  readonly onDrop: (to: Point) => void
  /** It was pressed, not dragged. */
  readonly onTap: () => void
}

interface Grip {
  readonly start: Point
  readonly offset: Point
  to?: Point
}

export const useDrag = ({ scene, at, onMove, onDrop, onTap }: DragProps) => {
  const grip = useRef<Grip>(undefined)
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { target, currentTarget } = event
      // buttons on a thing are pressed, and what can't be moved leaves the pointer to the table under it
      const isButton = target instanceof Element && target !== currentTarget && target.closest('button')
      if (at || isButton) event.stopPropagation()
      if (event.button !== 0 || isButton) return
      if (at) currentTarget.setPointerCapture(event.pointerId)
      const touched = scene.sceneAt(pointOf(event))
      const offset = at ? { x: touched.x - at.x, y: touched.y - at.y } : touched
      grip.current = { start: pointOf(event), offset }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const { current } = grip
      if (!current) return
      const { x, y } = pointOf(event)
      if (!current.to && Math.hypot(x - current.start.x, y - current.start.y) < tremble) return
      if (!at) {
        grip.current = undefined
        return
      }
      const touched = scene.sceneAt({ x, y })
      current.to = { x: touched.x - current.offset.x, y: touched.y - current.offset.y }
      event.currentTarget.style.translate = `${current.to.x}px ${current.to.y}px`
      onMove(current.to)
    },
    onPointerUp() {
      const { current } = grip
      grip.current = undefined
      if (current?.to) onDrop(current.to)
      else if (current) onTap()
    },
    onPointerCancel() {
      const { current } = grip
      grip.current = undefined
      if (current?.to) onDrop(current.to)
    },
  }
}
