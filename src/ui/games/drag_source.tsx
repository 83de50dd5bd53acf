/** Something in a list beside a table that can be pressed, or dragged onto the table. */
import { type ButtonHTMLAttributes, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { tremble } from '../../toolkit/fingers'
import { distance, type Point, pointOf } from '../../toolkit/point'
import style from './drag_source.module.css'
import type { SceneState } from './scene_state'

interface DragSourceProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  readonly scene: SceneState
  /** What the pointer carries. */
  readonly carried: ReactNode
  /** Told where on the table it was dropped. */
  readonly onPut: (at: Point) => void
  readonly onPress: () => void
}

export const DragSource = ({ scene, carried, onPut, onPress, className = '', ...button }: DragSourceProps) => {
  const pressed = useRef<Point>(undefined)
  const [at, setAt] = useState<Point>()
  const end = () => {
    pressed.current = undefined
    // the press that ends a drag isn't one of its own
    setTimeout(() => setAt(undefined))
  }
  return (
    <>
      <button
        type="button"
        {...button}
        className={`${style.source} ${at ? style.away : ''} ${className}`}
        onClick={() => !at && onPress()}
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId)
          pressed.current = pointOf(event)
        }}
        onPointerMove={(event) => {
          const { current: start } = pressed
          const to = pointOf(event)
          // it may be let go before anything else is drawn
          if (start && (at || distance(start, to) >= tremble)) flushSync(() => setAt(to))
        }}
        onPointerUp={() => {
          if (at && scene.contains(at)) onPut(scene.sceneAt(at))
          end()
        }}
        onPointerCancel={end}
      />
      {at && (
        <div className={style.carried} style={{ left: at.x, top: at.y }} aria-hidden="true">
          {carried}
        </div>
      )}
    </>
  )
}
