/** The webcam's frame on the preview, with which it is moved. */
import HiddenIcon from '@mui/icons-material/VideocamOffRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { Movable } from './movable'
import style from './webcam_box.module.css'
import type { WebcamState } from './webcam_state'

/**
 * Draws a movable frame at the webcam's box, turning shares of the picture into percentages: a
 * width of 0.25 becomes 25%. `WebcamState` handles dragging, while an arrow key moves the webcam's
 * middle by `step`, 2% of the picture.
 */
const step = 0.02

export const WebcamBox = observer(({ webcam }: { readonly webcam: WebcamState }) => {
  const l = useL()
  const { box, place } = webcam
  // Nothing is drawn until the place is known. A hidden webcam still gets its frame, so that it
  // can be moved.
  if (!box || !place) return null
  const part = (share: number) => `${share * 100}%`
  return (
    <Movable
      data-key="studio-webcam-frame"
      aria-label={place.visible ? l.studioWebcamLabel : `${l.studioWebcamLabel} ${l.studioWebcamHidden}`}
      className={`${style.box} ${style[place.shape]}`}
      style={{ left: part(box.x), top: part(box.y), width: part(box.width), height: part(box.height) }}
      keys={{
        ArrowLeft: () => webcam.nudge(-step, 0),
        ArrowRight: () => webcam.nudge(step, 0),
        ArrowUp: () => webcam.nudge(0, -step),
        ArrowDown: () => webcam.nudge(0, step),
      }}
      draggable={webcam}
    >
      {!place.visible && <HiddenIcon fontSize="small" />}
    </Movable>
  )
})
