/** How pictures are encoded, and the header with which each is sent. */
import { bool, bytes, oneOf, u32, type Value } from '../../../src/core_bridge/wire'
import { graphicsRenderer } from '../../../src/platform/graphics'
import { field, growing } from '../../model/growing'

const Codec = oneOf('H.264', 'VP9')
export type Codec = Value<typeof Codec>

/** How colours are encoded. Sent with each picture, because not every codec includes it. */
const Colours = growing({ fullRange: field(1, bool), matrix: field(2, oneOf('bt709', 'bt470bg', 'smpte170m', 'rgb')) })
type Colours = Value<typeof Colours>

export const usualColours: Colours = { fullRange: false, matrix: 'bt709' }

export const PictureChunk = growing({
  codec: field(1, Codec),
  isKey: field(2, bool),
  width: field(3, u32),
  height: field(4, u32),
  colours: field(5, Colours),
  data: field(6, bytes),
})
export type PictureChunk = Value<typeof PictureChunk>

/** No screen is larger. A larger picture could only be meant to overload the receiver. */
export const largestSide = 4096
export const screenPixels = largestSide ** 2
/** Cameras send 720 lines, so this is more than they need. */
export const cameraPixels = 1920 * 1088

/** With these profiles, pictures can have up to 4096 pixels on each side, and come 60 times a second. */
const codecNames = { 'H.264': 'avc1.42e034', VP9: 'vp09.00.51.08' } as const satisfies Record<Codec, string>

export interface PictureSize {
  readonly width: number
  readonly height: number
}

export interface EncoderChoice {
  readonly codec: Codec
  /** The name of the chip or library that encodes, shown to people. */
  readonly engine: string
  readonly config: Omit<VideoEncoderConfig, 'width' | 'height'>
}

/** The library with which browsers encode and decode on the processor. */
const software = 'libvpx'

/** Uses a graphics chip if there is one that encodes, otherwise the processor. */
export const chooseEncoder = async (size: PictureSize): Promise<EncoderChoice> => {
  const config = {
    codec: codecNames['H.264'],
    avc: { format: 'annexb' },
    hardwareAcceleration: 'prefer-hardware',
    latencyMode: 'realtime',
  } as const
  const { supported } = await VideoEncoder.isConfigSupported({ ...config, ...size })
  if (supported) return { codec: 'H.264', engine: graphicsRenderer(), config }
  return { codec: 'VP9', engine: software, config: { codec: codecNames.VP9, latencyMode: 'realtime' } }
}

export const decoderConfig = (codec: Codec, colorSpace = usualColours) =>
  ({ codec: codecNames[codec], colorSpace, optimizeForLatency: true }) as const

/** The name of the chip or library that decodes, shown to people. */
export const decoderEngine = async (codec: Codec) => {
  const config = { ...decoderConfig(codec), hardwareAcceleration: 'prefer-hardware' } as const
  const { supported } = await VideoDecoder.isConfigSupported(config)
  return supported ? { isHardware: true, engine: graphicsRenderer() } : { isHardware: false, engine: software }
}
