/** What the studio keeps on this device: how the picture is arranged, saved arrangements, and keys. */
import { FramingView, HotkeyView, PlaceView } from '../../../src/core_bridge/core'
import { list, named, text, u32, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { filling } from '../../page/media/framing'

export const mostSetups = 20

const placeAtFirst: PlaceView = {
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

const framingAtFirst: FramingView = { ...filling, fit: 'fit' }

const arrangement = {
  /** Empty: none. */
  cameraId: field(1, text),
  /** As the person chose them; 0: as the camera likes. */
  cameraWidth: field(2, u32),
  cameraHeight: field(3, u32),
  place: field(4, named(PlaceView), placeAtFirst),
  framing: field(5, named(FramingView), framingAtFirst),
}
export const Arrangement = growing(arrangement)
export type Arrangement = Value<typeof Arrangement>

export const Setup = growing({
  ...arrangement,
  id: field(10, text),
  name: field(11, text),
  /** What it showed, such as "screen:1"; empty: nothing. */
  source: field(12, text),
})
export type Setup = Value<typeof Setup>

export const StudioKept = growing({
  arrangement: field(1, Arrangement),
  setups: field(2, list(Setup)),
  /** The setup in use; empty: none. */
  setupId: field(3, text),
  hotkeys: field(4, list(named(HotkeyView))),
})
export type StudioKept = Value<typeof StudioKept>
