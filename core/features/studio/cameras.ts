/** Lists this device's cameras, and the picture sizes that they offer. */
import type { CameraView } from '../../../src/core_bridge/core'
import { namedCameras } from '../../page/media/capture'
import type { Size } from '../../page/media/framing'

const usualSizes: readonly Size[] = [
  { width: 1920, height: 1080 },
  { width: 1280, height: 720 },
  { width: 640, height: 480 },
]

type NamedCamera = Awaited<ReturnType<typeof namedCameras>>[number]

const viewOf = ({ device, name }: NamedCamera): CameraView => {
  // Without capabilities, the defaults below apply: at most 1280 × 720, at 30 pictures a second.
  const { width, height, frameRate } = device instanceof InputDeviceInfo ? device.getCapabilities() : {}
  const [mostWidth = 1280, mostHeight = 720] = [width?.max, height?.max]
  // Both sides have to fit. A camera of at most 1280 × 960 offers 1280 × 720 and 640 × 480; one
  // below 640 × 480 offers no modes.
  const fits = (size: Size) => size.width <= mostWidth && size.height <= mostHeight
  // A rate of 29.97 becomes 30, and so does 60.
  const fps = Math.min(30, Math.round(frameRate?.max ?? 30))
  const modes = usualSizes.filter(fits).map((size) => ({ ...size, fps, label: '' }))
  // the browser's own ids change with each start
  return { cameraId: name, name, modes }
}

export const studioCameras = async () => (await namedCameras()).map(viewOf)
