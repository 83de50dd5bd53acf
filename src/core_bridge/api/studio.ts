/**
 * The studio, in which the user prepares a stream: setups, camera, framing, hotkeys. `engineHandle` is the texture that shows the
 * preview (`src/platform/textures.ts`).
 */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, i64, list, nothing, oneOf, record, text, u32, u64, unused, type Value } from '../wire'

export const HotkeyView = record('HotkeyView', {
  action: text, // "live", "next", "camera", "mic" or "setup" with a number
  key: text, // the bound key; empty: none
  label: text, // the key's shown name
})
export type HotkeyView = Value<typeof HotkeyView>

export const PlaceView = record('PlaceView', {
  x: f64, // centre's horizontal position, fraction of the picture's width
  y: f64, // centre's vertical position, fraction of the picture's height
  size: f64, // width as a fraction of the picture's width
  shape: oneOf('rect', 'rounded', 'circle'),
  border: bool, // it has a border
  borderRgb: u32, // the border's colour 0xRRGGBB
  mirror: bool, // the camera picture is mirrored
  visible: bool, // the camera is shown in the picture
  corner: oneOf('', 'top-left', 'top-right', 'bottom-left', 'bottom-right'),
})
export type PlaceView = Value<typeof PlaceView>

export const SetupView = record('SetupView', {
  setupId: text,
  name: text,
  description: text, // what it shares, such as a window's title; may be empty
  screenNumber: u32, // number of the shared screen when there is no description; 0: none
  withCamera: bool, // it includes the camera
  unused6: unused(text),
})
export type SetupView = Value<typeof SetupView>

export const StudioView = record('StudioView', {
  setups: list(SetupView), // saved setups in display order
  currentSetupId: text, // the setup in use; empty: none
  place: PlaceView, // placement of the camera in the picture
  cameraId: text, // the chosen camera; empty: none
  unused5: unused(text),
  cameraWidth: u32, // width of the chosen camera mode
  cameraHeight: u32, // height of the chosen camera mode
  unused8: unused(u32),
  hotkeys: list(HotkeyView),
  usesDesktopShortcuts: bool, // the desktop manages the keys: one button replaces the list
})
export type StudioView = Value<typeof StudioView>

export const FramingView = record('FramingView', {
  fit: oneOf('fit', 'fill', 'pan', 'auto'),
  x: f64, // crop's left edge, fraction of the source's width
  y: f64, // crop's top edge, fraction of the source's height
  w: f64, // crop's width, fraction of the source's width
  h: f64, // crop's height, fraction of the source's height
})
export type FramingView = Value<typeof FramingView>

export const CamModeView = record('CamModeView', {
  width: u32, // width in pixels
  height: u32, // height in pixels
  fps: u32, // frames per second
  label: text,
})
export type CamModeView = Value<typeof CamModeView>

export const CameraView = record('CameraView', {
  cameraId: text,
  name: text,
  modes: list(CamModeView), // its capture modes
})
export type CameraView = Value<typeof CameraView>

export const StudioStatusView = record('StudioStatusView', {
  canFrame: bool, // the source can be cropped and framed
  unused2: unused(bool),
  sourceId: text, // the source shown now; empty: none
  composeProblem: text, // why `canCompose` is false, shown as a warning
  canCompose: bool, // the graphics can put camera, crop and framing into the picture
  cameraProblem: text, // problem of the camera, shown translated; empty: none
  unused7: unused(bool),
  pictureCount: u64, // pictures drawn; above 0: the preview has something to show
  unused9: unused(u32),
  unused10: unused(u32),
  unused11: unused(u64),
  unused12: unused(u64),
  unused13: unused(u64),
  bitrateKbit: u64, // bit rate of the live stream in kbit/s
  framing: FramingView, // as the user chose it
  // the part of the source that viewers see with this framing
  cropX: f64, // left edge, fraction of the source's width
  cropY: f64,
  cropWidth: f64,
  cropHeight: f64,
  // where that part is on the preview
  previewCropX: f64, // left edge, fraction of the preview's width
  previewCropY: f64,
  previewCropWidth: f64,
  previewCropHeight: f64,
  sourceWidth: u32, // width of the source; above 0: the crop handles are drawn
  unused25: unused(u32),
})
export type StudioStatusView = Value<typeof StudioStatusView>

export const studioApplySetup = asyncOperation(337, { setupId: text }, nothing)
export const studioCameras = asyncOperation(338, {}, list(CameraView), { canFail: false })
export const studioClosePreview = syncOperation(339, { engineHandle: i64 }, nothing)
export const studioDeleteSetup = asyncOperation(340, { setupId: text }, nothing)
export const studioDesktopShortcuts = asyncOperation(341, {}, nothing)
export const studioLoad = asyncOperation(342, {}, StudioView)
export const studioMoveSetup = asyncOperation(343, { setupId: text, position: u32 }, nothing)
export const studioOpen = asyncOperation(
  344,
  { unused1: unused(text), unused2: unused(u32), unused3: unused(u32), unused4: unused(text) },
  nothing,
)
export const studioPreview = asyncOperation(345, { engineHandle: i64 }, i64, { canFail: false })
/** Returns false if another setup has that name. */
export const studioRenameSetup = asyncOperation(346, { setupId: text, name: text }, bool)
/** Saves what the studio shows now as a new setup, and returns its id. */
export const studioSaveSetup = asyncOperation(347, { name: text }, text)
export const studioSetCamera = asyncOperation(348, { cameraId: text, width: u32, height: u32 }, nothing)
export const studioSetFraming = asyncOperation(349, { framing: FramingView }, FramingView)
export const studioSetHotkey = asyncOperation(350, { action: text, key: text, label: text }, nothing)
export const studioSetPlace = asyncOperation(351, { place: PlaceView, snapsToCorner: bool }, PlaceView)
export const studioStatus = syncOperation(352, { engineHandle: i64 }, StudioStatusView)
export const studioUpdateSetup = asyncOperation(354, { setupId: text }, nothing)
