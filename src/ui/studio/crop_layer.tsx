/** Marks on the studio's preview which part of the source viewers see. The part and its edges can be dragged. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { Handle } from './crop'
import style from './crop_layer.module.css'
import type { FramingState } from './framing_state'
import { Movable } from './movable'

/** How thick the edges are that can be dragged, in pixels. */
const edgeThickness = 14

/**
 * Turns a share from 0 to 1 into a CSS length relative to the preview, so 0.25 becomes "25%". The
 * result also goes into `calc` and `clamp`, where it is mixed with pixels.
 */
const percent = (share: number) => `${share * 100}%`

/** Centres an edge on its position on the preview, but never lets it reach outside. */
const edgeStart = (share: number) => `clamp(0px, ${percent(share)} - ${edgeThickness / 2}px, 100% - ${edgeThickness}px)`

interface LayerProps {
  readonly framing: FramingState
}

/**
 * Works with two scales that must not be mixed up. `area` is in shares of the preview and places
 * the elements, while `crop` is in shares of the source and is used here just for the values that
 * screen readers get.
 */
export const CropLayer = observer(({ framing }: LayerProps) => {
  const l = useL()
  const { area, crop, isCropped, isEdgeDragged } = framing
  const left = percent(area.x)
  const top = percent(area.y)
  const width = percent(area.w)
  const height = percent(area.h)
  const edges = [
    { edge: 'left', label: l.studioCropLeft, inSource: crop.x, onPreview: area.x },
    { edge: 'right', label: l.studioCropRight, inSource: crop.x + crop.w, onPreview: area.x + area.w },
    { edge: 'top', label: l.studioCropTop, inSource: crop.y, onPreview: area.y },
    { edge: 'bottom', label: l.studioCropBottom, inSource: crop.y + crop.h, onPreview: area.y + area.h },
  ] as const
  const leftAndRightKeys = (handle: Handle) => ({
    ArrowLeft: () => framing.nudge(handle, -1, 0),
    ArrowRight: () => framing.nudge(handle, 1, 0),
  })
  const upAndDownKeys = (handle: Handle) => ({
    ArrowUp: () => framing.nudge(handle, 0, -1),
    ArrowDown: () => framing.nudge(handle, 0, 1),
  })
  // Passes on what `grab` returns, because `Movable` calls it again on later moves until it is
  // true. For "pan" it stays false while nothing is cropped, so neither `drag` nor `drop` follows.
  const draggable = (handle: Handle) => ({
    grab: () => framing.grab(handle),
    drag: (dx: number, dy: number) => framing.drag(dx, dy),
    drop: () => framing.drop(),
  })
  // Also bound to "=", so that zooming in works without Shift on keyboards where both signs share
  // a key.
  const zoomIn = () => framing.stepZoom(1)
  const zoomOut = () => framing.stepZoom(-1)
  return (
    <div className={style.layer}>
      <Movable
        data-key="studio-crop-pan"
        aria-label={l.studioPictureLabel}
        className={[style.whole, isCropped && style.movable, isEdgeDragged && style.changing].filter(Boolean).join(' ')}
        style={{ left, top, width, height }}
        keys={{ ...leftAndRightKeys('pan'), ...upAndDownKeys('pan'), '+': zoomIn, '=': zoomIn, '-': zoomOut }}
        draggable={draggable('pan')}
      />
      {edges.map(({ edge, label, inSource, onPreview }) => {
        // Left and right are upright strips as high as the visible part. The other two are
        // shortened by 14 pixels at both ends, which leaves the corners to the upright ones. On a
        // preview 800 pixels wide, an upright edge at 0.25 starts at 200 - 7 = 193 pixels; at 0 it
        // starts at 0 rather than -7.
        const isUpright = edge === 'left' || edge === 'right'
        return (
          <Movable
            key={edge}
            data-key={`studio-crop-${edge}`}
            role="slider"
            aria-label={label}
            // the way in which the edge moves
            aria-orientation={isUpright ? 'horizontal' : 'vertical'}
            aria-valuenow={Math.round(inSource * 100)}
            className={isUpright ? style.upright : style.level}
            style={
              isUpright
                ? { left: edgeStart(onPreview), width: edgeThickness, top, height }
                : {
                    top: edgeStart(onPreview),
                    height: edgeThickness,
                    left: `calc(${left} + ${edgeThickness}px)`,
                    width: `calc(${width} - ${2 * edgeThickness}px)`,
                  }
            }
            keys={isUpright ? leftAndRightKeys(edge) : upAndDownKeys(edge)}
            draggable={draggable(edge)}
          />
        )
      })}
    </div>
  )
})
