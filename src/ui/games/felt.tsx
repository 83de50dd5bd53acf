/**
 * The felt of a table, the same where a game is made and where it is played. It can be looked at closely: the wheel, two
 * fingers and its buttons zoom, dragging its ground moves it.
 */
import FitIcon from '@mui/icons-material/FitScreen'
import ZoomInIcon from '@mui/icons-material/ZoomIn'
import ZoomOutIcon from '@mui/icons-material/ZoomOut'
import { type PointerEvent, type ReactNode, useEffect, useLayoutEffect } from 'react'
import type { Obj } from '../../games/model/objects'
import { useL } from '../../l10n/use_l'
import { followWheel } from '../../toolkit/fingers'
import { pointOf } from '../../toolkit/point'
import { useSize } from '../../toolkit/use_size'
import { IconAction } from '../parts/icon_action'
import { feltAround, hasPlace, occupied } from './around'
import style from './felt.module.css'
import type { SceneState } from './scene_state'

interface FeltProps {
  readonly scene: SceneState
  /** What lies on it: it is as large as they need. */
  readonly objects: readonly Obj[]
  /** Draws one of them, placed by its centre. */
  readonly children: (object: Obj) => ReactNode
  /** Nothing on it can be touched. */
  readonly inert?: boolean
  /** More buttons, before those that zoom. */
  readonly tools?: ReactNode
  /** Somebody pressed where nothing lies. */
  readonly onGround?: () => void
}

export const FeltTool = (props: Omit<Parameters<typeof IconAction>[0], 'className'>) => (
  <IconAction {...props} className={style.tool} />
)

export const Felt = ({ scene, objects, children, inert, tools, onGround }: FeltProps) => {
  const l = useL()
  const { x, y, width, height } = feltAround(objects)
  const [measured, room] = useSize()
  const lying = objects.filter(hasPlace)
  useLayoutEffect(() => {
    scene.felt = { x, y, width, height }
    scene.occupied = occupied(lying)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is another room for it, or another thing on it
  useLayoutEffect(() => scene.resized(), [scene, room, lying.length])
  useEffect(() => followWheel(scene.viewport, (factor, at) => scene.zoomBy(factor, at)), [scene])
  const release = ({ pointerId }: PointerEvent) => scene.release(pointerId)
  return (
    <div className={style.place}>
      <div
        ref={(element) => {
          scene.viewport = element
          return measured(element)
        }}
        data-key="felt"
        className={style.viewport}
        onPointerDown={(event) => {
          scene.touch(event.pointerId, pointOf(event))
          onGround?.()
        }}
        onPointerMove={(event) => {
          if (scene.drag(event.pointerId, pointOf(event))) event.currentTarget.setPointerCapture(event.pointerId)
        }}
        onPointerUp={release}
        onPointerCancel={release}
      >
        <div
          ref={(element) => {
            scene.content = element
          }}
          className={style.content}
        >
          <div className={style.felt} style={{ left: x, top: y, width, height }} />
          <div inert={inert}>{lying.map(children)}</div>
        </div>
      </div>
      <div className={style.tools}>
        {tools}
        <FeltTool data-key="zoom-out" label={l.freeTableZoomOut} onClick={() => scene.zoomBy(0.8)}>
          <ZoomOutIcon fontSize="small" />
        </FeltTool>
        <FeltTool data-key="zoom-in" label={l.freeTableZoomIn} onClick={() => scene.zoomBy(1.25)}>
          <ZoomInIcon fontSize="small" />
        </FeltTool>
        <FeltTool data-key="zoom-fit" label={l.freeTableFit} onClick={() => scene.lookAt(scene.felt)}>
          <FitIcon fontSize="small" />
        </FeltTool>
      </div>
    </div>
  )
}
