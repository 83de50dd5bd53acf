/** An item in a list beside a table, which can be pressed or dragged onto the table. */
import { type ButtonHTMLAttributes, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { minDragPixels } from '../../toolkit/fingers'
import { distance, type Point, pointOf } from '../../toolkit/point'
import style from './drag_source.module.css'
import type { SceneState } from './scene_state'

interface DragSourceProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  readonly scene: SceneState
  /** Drawn under the pointer while the item is dragged. */
  readonly carried: ReactNode
  /** Gets the point of the table where the item was dropped. */
  readonly onPut: (at: Point) => void
  readonly onPress: () => void
}

export const DragSource = ({ scene, carried, onPut, onPress, className = '', ...button }: DragSourceProps) => {
  const pressed = useRef<Point>(undefined)
  const [draggedTo, setDraggedTo] = useState<Point>()
  const end = () => {
    pressed.current = undefined
    // delayed, because the browser sends a click after the drag, which must not count as a press
    setTimeout(() => setDraggedTo(undefined))
  }
  return (
    <>
      <button
        type="button"
        {...button}
        className={`${style.source} ${draggedTo ? style.away : ''} ${className}`}
        onClick={() => !draggedTo && onPress()}
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId)
          pressed.current = pointOf(event)
        }}
        onPointerMove={(event) => {
          const { current: start } = pressed
          const to = pointOf(event)
          // drawn synchronously, because the pointer may be released before the next frame
          if (start && (draggedTo || distance(start, to) >= minDragPixels)) flushSync(() => setDraggedTo(to))
        }}
        onPointerUp={() => {
          if (draggedTo && scene.contains(draggedTo)) onPut(scene.sceneAt(draggedTo))
          end()
        }}
        onPointerCancel={end}
      />
      {draggedTo && (
        <div className={style.carried} style={{ left: draggedTo.x, top: draggedTo.y }} aria-hidden="true">
          {carried}
        </div>
      )}
    </>
  )
}
