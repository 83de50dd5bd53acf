/** A table that can be looked at closely: the wheel and two fingers zoom, dragging its ground moves it. */
import { type PointerEvent, type ReactNode, useEffect, useLayoutEffect } from 'react'
import { pointOf } from '../../toolkit/point'
import { type Size, useSize } from '../../toolkit/use_size'
import style from './scene.module.css'
import type { SceneState } from './scene_state'

interface SceneProps {
  readonly state: SceneState
  readonly size: Size
  /** Lies on the table. */
  readonly children: ReactNode
  /** Of the table. */
  readonly className?: string | undefined
  /** Somebody pressed where nothing lies. */
  readonly onGround?: () => void
}

export const Scene = ({ state, size, children, className, onGround }: SceneProps) => {
  const { width, height } = size
  const [measured, room] = useSize()
  useLayoutEffect(() => {
    state.size = { width, height }
  }, [state, width, height])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is another room for it
  useLayoutEffect(() => state.resized(), [state, room])
  useEffect(() => {
    // React's own wheel events can't keep the window from zooming
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      state.zoomBy(Math.exp(-event.deltaY / 400), pointOf(event))
    }
    const { viewport } = state
    viewport?.addEventListener('wheel', turn, { passive: false })
    return () => viewport?.removeEventListener('wheel', turn)
  }, [state])
  const release = ({ pointerId }: PointerEvent) => state.release(pointerId)
  return (
    <div
      ref={(element) => {
        state.viewport = element
        return measured(element)
      }}
      className={style.viewport}
      onPointerDown={(event) => {
        state.touch(event.pointerId, pointOf(event))
        onGround?.()
      }}
      onPointerMove={(event) => {
        if (state.drag(event.pointerId, pointOf(event))) event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <div
        ref={(element) => {
          state.content = element
        }}
        className={`${style.content} ${className ?? ''}`}
        style={size}
      >
        {children}
      </div>
    </div>
  )
}
