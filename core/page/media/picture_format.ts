/** How pictures are encoded, and what stands before each on its way. */
import { bool, bytes, oneOf, u32, type Value } from '../../../src/core_bridge/wire'
import { graphicsRenderer } from '../../../src/platform/graphics'
import { field, growing } from '../../model/growing'

const Codec = oneOf('H.264', 'VP9')
export type Codec = Value<typeof Codec>

/** How brightness and colour are written; not every codec's pictures say it themselves. */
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

/** Nobody's screen is larger; a larger picture is there to do harm. */
export const largestSide = 4096
export const screenPixels = largestSide ** 2
/** Cameras send 720 lines. */
export const cameraPixels = 1920 * 1088

/** Up to 4096 pixels and 60 a second. */
const codecNames = { 'H.264': 'avc1.42e034', VP9: 'vp09.00.51.08' } as const satisfies Record<Codec, string>

export interface PictureSize {
  readonly width: number
  readonly height: number
}

export interface EncoderChoice {
  readonly codec: Codec
  /** What does the work, for people to read. */
  readonly engine: string
  readonly config: Omit<VideoEncoderConfig, 'width' | 'height'>
}

/** The processor's own encoder and decoder in browsers. */
const software = 'libvpx'

/** A graphics chip, if there is one that encodes; the processor otherwise. */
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

/** What decodes, for people to read. */
export const decoderEngine = async (codec: Codec) => {
  const config = { ...decoderConfig(codec), hardwareAcceleration: 'prefer-hardware' } as const
  const { supported } = await VideoDecoder.isConfigSupported(config)
  return supported ? { isHardware: true, engine: graphicsRenderer() } : { isHardware: false, engine: software }
}
