/** What the studio stores on this device: the arrangement of its picture, saved arrangements (setups), and hotkeys. */
import { FramingView, HotkeyView, PlaceView } from '../../../src/core_bridge/core'
import { list, named, text, u32, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { whole } from '../../page/media/framing'

export const mostSetups = 20

const initialPlace: PlaceView = {
  x: 1,
  y: 1,
  size: 0.25,
  shape: 'rounded',
  border: false,
  borderRgb: 0x3ddc97,
  mirror: false,
  visible: true,
  corner: 'bottom-right',
}

const initialFraming: FramingView = { ...whole, fit: 'fit' }

const arrangement = {
  /** Empty if there is no camera. */
  cameraId: field(1, text),
  /** The chosen size; 0 if the camera decides. */
  cameraWidth: field(2, u32),
  cameraHeight: field(3, u32),
  place: field(4, named(PlaceView), initialPlace),
  framing: field(5, named(FramingView), initialFraming),
}
export const Arrangement = growing(arrangement)
export type Arrangement = Value<typeof Arrangement>

export const Setup = growing({
  ...arrangement,
  id: field(10, text),
  name: field(11, text),
  /** The source that it showed, such as "screen:1"; empty if there was none. */
  source: field(12, text),
})
export type Setup = Value<typeof Setup>

export const StoredStudio = growing({
  arrangement: field(1, Arrangement),
  setups: field(2, list(Setup)),
  /** Id of the setup in use; empty if there is none. */
  setupId: field(3, text),
  hotkeys: field(4, list(named(HotkeyView))),
})
export type StoredStudio = Value<typeof StoredStudio>
