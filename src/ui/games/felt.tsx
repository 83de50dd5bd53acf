/**
 * The felt of a table, used by free tables and by the builder. The wheel, two fingers and buttons zoom it; dragging an empty
 * place moves it.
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
import style from './felt.module.css'
import { feltAround, liesOnFelt, occupiedArea } from './felt_area'
import type { SceneState } from './scene_state'

interface FeltProps {
  readonly scene: SceneState
  /** The objects on the felt, which is made large enough for them. */
  readonly objects: readonly Obj[]
  /** Draws an object, with its centre at the object's position. */
  readonly children: (object: Obj) => ReactNode
  /** The objects can't be used. */
  readonly inert?: boolean
  /** Buttons that are shown before those for zooming. */
  readonly tools?: ReactNode
  /** Called when an empty place is pressed. Presses on objects that can be dragged don't arrive here. */
  readonly onPressEmpty?: () => void
}

export const FeltTool = (props: Omit<Parameters<typeof IconAction>[0], 'className'>) => (
  <IconAction {...props} className={style.tool} />
)

export const Felt = ({ scene, objects, children, inert, tools, onPressEmpty }: FeltProps) => {
  const l = useL()
  const { x, y, width, height } = feltAround(objects)
  const [measured, visibleSize] = useSize()
  const shown = objects.filter(liesOnFelt)
  useLayoutEffect(() => {
    scene.felt = { x, y, width, height }
    scene.occupied = occupiedArea(shown)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the visible size or the number of objects changes
  useLayoutEffect(() => scene.fit(), [scene, visibleSize, shown.length])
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
          onPressEmpty?.()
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
          <div inert={inert}>{shown.map(children)}</div>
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
