/** Marks on the studio's preview which part of the source viewers see. The part and its edges can be dragged. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { Handle } from './crop'
import style from './crop_layer.module.css'
import type { FramingState } from './framing_state'
import { Movable } from './movable'

/** How wide the edges are that can be dragged, in pixels. */
const thick = 14

const percent = (share: number) => `${share * 100}%`

/** The position of an edge: on its line, but never outside the preview. */
const onLine = (share: number) => `clamp(0px, ${percent(share)} - ${thick / 2}px, 100% - ${thick}px)`

interface LayerProps {
  readonly framing: FramingState
}

export const CropLayer = observer(({ framing }: LayerProps) => {
  const l = useL()
  const { area, crop, isCropped, isEdgeDragged } = framing
  const left = percent(area.x)
  const top = percent(area.y)
  const width = percent(area.w)
  const height = percent(area.h)
  const edges = [
    { edge: 'left', label: l.studioCropLeft, share: crop.x, line: area.x },
    { edge: 'right', label: l.studioCropRight, share: crop.x + crop.w, line: area.x + area.w },
    { edge: 'top', label: l.studioCropTop, share: crop.y, line: area.y },
    { edge: 'bottom', label: l.studioCropBottom, share: crop.y + crop.h, line: area.y + area.h },
  ] as const
  const sideways = (handle: Handle) => ({
    ArrowLeft: () => framing.nudge(handle, -1, 0),
    ArrowRight: () => framing.nudge(handle, 1, 0),
  })
  const upAndDown = (handle: Handle) => ({
    ArrowUp: () => framing.nudge(handle, 0, -1),
    ArrowDown: () => framing.nudge(handle, 0, 1),
  })
  const draggable = (handle: Handle) => ({
    grab: () => framing.grab(handle),
    drag: (dx: number, dy: number) => framing.drag(dx, dy),
    drop: () => framing.drop(),
  })
  const zoomIn = () => framing.stepZoom(1)
  const zoomOut = () => framing.stepZoom(-1)
  return (
    <div className={style.layer}>
      <Movable
        data-key="studio-crop-pan"
        aria-label={l.studioPictureLabel}
        className={[style.whole, isCropped && style.movable, isEdgeDragged && style.changing].filter(Boolean).join(' ')}
        style={{ left, top, width, height }}
        keys={{ ...sideways('pan'), ...upAndDown('pan'), '+': zoomIn, '=': zoomIn, '-': zoomOut }}
        draggable={draggable('pan')}
      />
      {edges.map(({ edge, label, share, line }) => {
        const isUpright = edge === 'left' || edge === 'right'
        return (
          <Movable
            key={edge}
            data-key={`studio-crop-${edge}`}
            role="slider"
            aria-label={label}
            aria-orientation={isUpright ? 'horizontal' : 'vertical'}
            aria-valuenow={Math.round(share * 100)}
            className={isUpright ? style.upright : style.level}
            style={
              isUpright
                ? { left: onLine(line), width: thick, top, height }
                : {
                    top: onLine(line),
                    height: thick,
                    left: `calc(${left} + ${thick}px)`,
                    width: `calc(${width} - ${2 * thick}px)`,
                  }
            }
            keys={isUpright ? sideways(edge) : upAndDown(edge)}
            draggable={draggable(edge)}
          />
        )
      })}
    </div>
  )
})
