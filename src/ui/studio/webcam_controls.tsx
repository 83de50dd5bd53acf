/** The controls for the webcam: which one is used, and how it looks in the picture. */
import TopRightIcon from '@mui/icons-material/NorthEastRounded'
import TopLeftIcon from '@mui/icons-material/NorthWestRounded'
import BottomRightIcon from '@mui/icons-material/SouthEastRounded'
import BottomLeftIcon from '@mui/icons-material/SouthWestRounded'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { ChoiceChip } from '../parts/choice_chip'
import { Swatches } from '../parts/color_picker'
import { IconAction } from '../parts/icon_action'
import { SwitchRow } from '../parts/switch_row'
import { SliderRow } from '../settings/slider_row'
import card from './studio_card.module.css'
import type { StudioState } from './studio_state'
import style from './webcam_controls.module.css'

/**
 * Lets the person choose a camera and, once it is connected and its place is known, adjust its
 * resolution and its looks. Values come from `WebcamState`, whose `place` prefers a change still
 * on its way to the core, so the controls follow the person at once. Edits go back there through
 * `pick`, `setCamera`, `show` or `change`. The camera's mode is the size it delivers, while the
 * size slider sets the webcam's width within the picture.
 */
interface ControlsProps {
  readonly state: StudioState
}

export const WebcamControls = observer(({ state }: ControlsProps) => {
  const l = useL()
  const { cameras, webcam, status } = state
  // `camera` is undefined if none is chosen or the chosen one isn't connected. The list then shows
  // its empty entry and `Looks` is left out, even if `place` is still known.
  const { camera, place } = webcam
  return (
    <div className={style.controls}>
      <TextField
        select
        size="small"
        data-key="studio-camera"
        label={l.webcamTitle}
        value={camera?.cameraId ?? ''}
        slotProps={{ select: { displayEmpty: true }, inputLabel: { shrink: true } }}
      >
        {/* A failed camera can be chosen again. The field doesn't report a click on the chosen entry, so the entries do. */}
        <MenuItem value="" onClick={() => webcam.pick('')}>
          {cameras.length === 0 ? l.webcamNoneFound : l.webcamNone}
        </MenuItem>
        {cameras.map(({ cameraId, name }) => (
          <MenuItem key={cameraId} value={cameraId} onClick={() => webcam.pick(cameraId)}>
            {name}
          </MenuItem>
        ))}
      </TextField>
      {status?.cameraProblem && (
        <p role="status" className={style.warning}>
          {errorText(status.cameraProblem)}
        </p>
      )}
      {camera && place && <Looks state={state} camera={camera} place={place} />}
    </div>
  )
})

interface LooksProps extends ControlsProps {
  readonly camera: core.CameraView
  /** Where the webcam is in the picture, with its size, shape and border. */
  readonly place: core.PlaceView
}

/**
 * Edits of the place go through `change`, which shows the new value and sends it to the core. The
 * size slider also uses `show` while it moves, which keeps those values local. Size and shape pass
 * `snaps`, since both can alter the box's dimensions and so leave a webcam near a corner slightly
 * off it.
 */
const Looks = observer(({ state, camera, place }: LooksProps) => {
  const l = useL()
  const { webcam } = state
  const shapes = [
    ['rect', l.webcamShapeRectangle],
    ['rounded', l.webcamShapeRounded],
    ['circle', l.webcamShapeCircle],
  ] as const
  // The first entry is compared with `place.corner` and sent to the core as it stands, so it must
  // match the core's spelling. Other changes clear the corner while they wait for the core, so for
  // that time no button is marked as pressed.
  const corners = [
    ['top-left', l.webcamTopLeft, <TopLeftIcon key="icon" />],
    ['top-right', l.webcamTopRight, <TopRightIcon key="icon" />],
    ['bottom-left', l.webcamBottomLeft, <BottomLeftIcon key="icon" />],
    ['bottom-right', l.webcamBottomRight, <BottomRightIcon key="icon" />],
  ] as const
  // Each colour is one number with two hex digits each for red, green and blue: 0xff6b6e is red
  // 255, green 107 and blue 110.
  const colors = [
    { color: 0x3ddc97, name: l.webcamBorderGreen },
    { color: 0xffffff, name: l.webcamBorderWhite },
    { color: 0xff6b6e, name: l.webcamBorderRed },
    { color: 0x5dadec, name: l.webcamBorderBlue },
    { color: 0xffd27a, name: l.webcamBorderYellow },
  ]
  return (
    <>
      <CameraMode state={state} camera={camera} />
      <SwitchRow
        data-key="studio-webcam-visible"
        title={l.webcamShow}
        checked={place.visible}
        onChange={(visible) => webcam.change({ visible })}
      />
      <SliderRow
        data-key="studio-webcam-size"
        label={l.studioCameraSize}
        value={place.size}
        text={l.percentValue(Math.round(place.size * 100))}
        min={0.1}
        max={0.5}
        step={0.025}
        onMove={(size) => webcam.show({ size })}
        onChange={(size) => webcam.change({ size }, { snaps: true })}
      />
      <fieldset className={card.choices}>
        <legend>{l.webcamMoveToCorner}</legend>
        {corners.map(([corner, label, icon]) => (
          <IconAction
            key={corner}
            data-key={`studio-corner-${corner}`}
            label={label}
            aria-pressed={corner === place.corner}
            color={corner === place.corner ? 'primary' : undefined}
            onClick={() => webcam.change({ corner })}
          >
            {icon}
          </IconAction>
        ))}
      </fieldset>
      <fieldset className={card.choices}>
        <legend>{l.webcamShape}</legend>
        {shapes.map(([shape, label]) => (
          <ChoiceChip
            key={shape}
            data-key={`studio-shape-${shape}`}
            label={label}
            chosen={shape === place.shape}
            choose={() => webcam.change({ shape }, { snaps: true })}
          />
        ))}
      </fieldset>
      <SwitchRow
        data-key="studio-webcam-border"
        title={l.webcamBorder}
        checked={place.border}
        onChange={(border) => webcam.change({ border })}
      />
      {place.border && (
        <Swatches
          label={l.webcamBorderColour}
          colors={colors}
          value={place.borderRgb}
          onChanged={(borderRgb) => webcam.change({ borderRgb })}
        />
      )}
      <SwitchRow
        data-key="studio-webcam-mirror"
        title={l.webcamMirror}
        checked={place.mirror}
        onChange={(mirror) => webcam.change({ mirror })}
      />
    </>
  )
})

const CameraMode = observer(({ state, camera }: ControlsProps & Pick<LooksProps, 'camera'>) => {
  const l = useL()
  const { cameraWidth = 0, cameraHeight = 0 } = state.studio ?? {}
  // A select entry needs a single value, so width and height are joined: 1280 by 720 gives
  // "1280x720". Modes that differ only in frame rate share a key, and the last of them replaces
  // the others; `setCamera` takes no rate.
  const modes = new Map(camera.modes.map((mode) => [`${mode.width}x${mode.height}`, mode]))
  if (modes.size === 0) return null
  // This is "0x0" while the studio's state is unknown. A size that isn't among the modes leaves
  // the field empty, because a select can only show the value of one of its entries.
  const current = `${cameraWidth}x${cameraHeight}`
  const choose = (size: string) => {
    // `pick` wouldn't do here, as it leaves the present camera alone unless it has failed.
    // `setCamera` asks the core for the same camera in the new size.
    const mode = modes.get(size)
    if (mode) state.webcam.setCamera(camera.cameraId, mode.width, mode.height)
  }
  return (
    <TextField
      select
      size="small"
      data-key="studio-camera-mode"
      label={l.webcamSizeAndRate}
      value={modes.has(current) ? current : ''}
      onChange={({ target }) => choose(target.value)}
    >
      {[...modes].map(([size, { width, height, fps }]) => (
        <MenuItem key={size} value={size}>
          {l.webcamMode({ width, height, frameRate: fps })}
        </MenuItem>
      ))}
    </TextField>
  )
})
