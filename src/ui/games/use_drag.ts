/**
 * Lets the person drag an object on a table. The element follows the pointer without being drawn again; callbacks report where
 * it is.
 */
import { type MouseEvent, type PointerEvent, type TouchEvent, useEffect, useRef } from 'react'
import { minDragPixels } from '../../toolkit/fingers'
import { dismissLayers } from '../../toolkit/launchers'
import { distance, type Point, pointOf } from '../../toolkit/point'
import type { SceneState } from './scene_state'

interface DragProps {
  readonly scene: SceneState
  /** The object's centre; undefined if it can't be moved. */
  readonly at: Point | undefined
  readonly onMove: (to: Point) => void
  readonly onDrop: (to: Point) => void
  /** The object was pressed without being dragged. */
  readonly onTap: () => void
  /** A right click or a long press. */
  readonly onMenu?: (at: Point) => void
}

const longPressMs = 500
/** A finger slips more easily during a long press, so it has to move further before that counts as dragging. */
const minDragAfterLongPress = 24

const keyStep = 10

const arrows: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -keyStep, y: 0 },
  ArrowRight: { x: keyStep, y: 0 },
  ArrowUp: { x: 0, y: -keyStep },
  ArrowDown: { x: 0, y: keyStep },
}

/** Where an arrow key moves an object; undefined for other keys. */
export const movedByKey = (key: string, { x, y }: Point): Point | undefined => {
  const step = arrows[key]
  return step && { x: x + step.x, y: y + step.y }
}

interface Grip {
  /** Where the press began, in the window. */
  readonly start: Point
  /** From the object's centre to the point where it was touched, on the table; undefined if it can't be moved. */
  readonly offset: Point | undefined
  /** Where the object has been dragged to; undefined if it hasn't moved yet. */
  to?: Point
  /** Fires when the press has become a long one. */
  readonly longPressTimer: ReturnType<typeof setTimeout> | undefined
}

export const useDrag = ({ scene, at, onMove, onDrop, onTap, onMenu }: DragProps) => {
  const grip = useRef<Grip>(undefined)
  const isLongPress = useRef(false)
  const letGo = () => {
    const { current } = grip
    clearTimeout(current?.longPressTimer)
    grip.current = undefined
    return current
  }
  useEffect(() => () => clearTimeout(grip.current?.longPressTimer), [])
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { target, currentTarget } = event
      isLongPress.current = false
      // buttons on an object get the press themselves; on an object that can't be moved, it goes to the table below
      const isButton = target instanceof Element && target !== currentTarget && target.closest('button')
      if (at || isButton) event.stopPropagation()
      if (event.button !== 0 || isButton) return
      if (at) currentTarget.setPointerCapture(event.pointerId)
      const touched = scene.sceneAt(pointOf(event))
      const offset = at && { x: touched.x - at.x, y: touched.y - at.y }
      const start = pointOf(event)
      const longPressTimer =
        onMenu &&
        setTimeout(() => {
          // the pointer wasn't captured, so the end of this press may not be reported here
          if (!at) letGo()
          isLongPress.current = true
          onMenu(start)
        }, longPressMs)
      grip.current = { start, offset, longPressTimer }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const { current } = grip
      if (!current) return
      const { x, y } = pointOf(event)
      const minDrag = isLongPress.current ? minDragAfterLongPress : minDragPixels
      if (!current.to && distance(current.start, { x, y }) < minDrag) return
      clearTimeout(current.longPressTimer)
      // a person who drags after a long press doesn't want its menu
      if (isLongPress.current) dismissLayers()
      isLongPress.current = false
      if (!at || !current.offset) {
        grip.current = undefined
        return
      }
      const touched = scene.sceneAt({ x, y })
      current.to = { x: touched.x - current.offset.x, y: touched.y - current.offset.y }
      event.currentTarget.style.translate = `${current.to.x}px ${current.to.y}px`
      onMove(current.to)
    },
    onPointerUp() {
      const current = letGo()
      if (current?.to) onDrop(current.to)
      else if (current && !isLongPress.current) onTap()
    },
    onPointerCancel() {
      const current = letGo()
      if (current?.to) onDrop(current.to)
    },
    /** Prevents the click after a long press, which would close the menu again. */
    onTouchEnd(event: TouchEvent) {
      if (isLongPress.current) event.preventDefault()
    },
    onContextMenu(event: MouseEvent) {
      if (!onMenu) return
      event.preventDefault()
      letGo()
      // some browsers send this event for a long press too, which has already opened the menu
      if (!isLongPress.current) onMenu(pointOf(event))
    },
  }
}
