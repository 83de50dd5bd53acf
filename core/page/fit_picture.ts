/**
 * Scales pictures down to what their purpose allows. One that fits is left as it is, unless it may contain hidden data, such as
 * where a photo was taken. The size is checked before anything is decoded.
 */
import { CoreError, type Refusal } from '../../src/core_bridge/native_core'
import { canBeDecoded, type PictureHeader, readPictureHeader } from '../../src/platform/picture_header'
import { animatedWebp, type Frame } from './animated_webp'

export interface PictureNeeds {
  readonly mostWidth: number
  readonly mostHeight: number
  readonly mostBytes: number
  /** "whole" adds empty margins to make the picture square, "cut" crops it. */
  readonly square?: 'whole' | 'cut'
  /** Animations with more frames are refused. Without this limit, long ones skip some frames. */
  readonly longest?: { readonly frames: number; readonly refusal: Refusal }
  /** The error texts if the file can't be read as a picture, and if it can't be made small enough. */
  readonly unreadable: Refusal
  readonly tooBig: Refusal
}

export const pictureRefusals = {
  unreadable: "That isn't a picture Velwyn can read (use PNG, JPEG, WebP or GIF).",
  tooBig: "the picture can't be made small enough",
} as const

interface FittedPicture {
  readonly content: Uint8Array
  readonly width: number
  readonly height: number
}

const stillQuality = 0.85
const movingQuality = 0.7
const mostFramesKept = 100
/** How many frames the browser encodes at the same time. */
const framesAtOnce = 8
/** What the file needs for each frame beside its picture. */
const frameHeaderBytes = 32
/** A still picture that would have to be scaled down further than this is refused. */
const leastStillScale = 0.02
/** An animation that would have to be smaller than this becomes a still picture. */
const leastMovingSide = 40

const latin1 = new TextDecoder('latin1')
const hasMetadata = (content: Uint8Array) => /exif/i.test(latin1.decode(content))

type Size = Pick<FittedPicture, 'width' | 'height'>

const sizeFor = ({ width, height }: Size, { mostWidth, mostHeight, square }: PictureNeeds, scale: number): Size => {
  if (square) {
    const side = square === 'cut' ? Math.min(width, height) : Math.max(width, height)
    const scaled = Math.max(1, Math.round(Math.min(mostWidth, side) * scale))
    return { width: scaled, height: scaled }
  }
  const factor = Math.min(1, mostWidth / width, mostHeight / height) * scale
  return { width: Math.max(1, Math.round(width * factor)), height: Math.max(1, Math.round(height * factor)) }
}

const draw = async (
  source: CanvasImageSource,
  from: Size,
  to: Size,
  square: PictureNeeds['square'],
  quality: number,
) => {
  const canvas = new OffscreenCanvas(to.width, to.height)
  const context = canvas.getContext('2d')
  if (!context) throw new CoreError("can't encode the picture: there is nothing to draw on")
  context.imageSmoothingQuality = 'high'
  const scales = [to.width / from.width, to.height / from.height] as const
  const scale = square === 'cut' ? Math.max(...scales) : Math.min(...scales)
  const [width, height] = square ? [from.width * scale, from.height * scale] : [to.width, to.height]
  context.drawImage(source, (to.width - width) / 2, (to.height - height) / 2, width, height)
  const picture = await canvas.convertToBlob({ type: 'image/webp', quality })
  return new Uint8Array(await picture.arrayBuffer())
}

/**
 * The scale for the next attempt. A picture's bytes grow roughly with its area; the scale is a little smaller than that suggests,
 * so that few attempts are needed.
 */
const nextScale = (scale: number, size: number, wanted: number) =>
  scale * Math.min(0.9, Math.sqrt(wanted / size) * 0.97)

const fitStill = async (content: Uint8Array, needs: PictureNeeds): Promise<FittedPicture> => {
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(content)])).catch(() => {
    throw new CoreError(needs.unreadable)
  })
  try {
    for (let scale = 1; scale > leastStillScale; ) {
      const size = sizeFor(bitmap, needs, scale)
      const drawn = await draw(bitmap, bitmap, size, needs.square, stillQuality)
      if (drawn.length <= needs.mostBytes) return { content: drawn, ...size }
      scale = nextScale(scale, drawn.length, needs.mostBytes)
    }
  } finally {
    bitmap.close()
  }
  throw new CoreError(needs.tooBig)
}

interface Moving {
  readonly decoder: ImageDecoder
  readonly frameCount: number
  /** Only every `step`-th frame is kept. */
  readonly step: number
}

const redrawFrame = async (
  { decoder, frameCount, step }: Moving,
  i: number,
  size: Size,
  square: PictureNeeds['square'],
): Promise<Frame> => {
  const { image } = await decoder.decode({ frameIndex: i })
  const from = { width: image.displayWidth, height: image.displayHeight }
  const ms = Math.round((image.duration ?? 0) / 1000)
  const picture = await draw(image, from, size, square, movingQuality).finally(() => image.close())
  // browsers show very short frames for a tenth of a second
  return { picture, ms: (ms <= 10 ? 100 : ms) * Math.min(step, frameCount - i) }
}

/** Encodes the frames in batches. Stops early if they get too large, and returns the size to expect. */
const redraw = async (moving: Moving, size: Size, { square, mostBytes }: PictureNeeds) => {
  const wanted = Array.from({ length: Math.ceil(moving.frameCount / moving.step) }, (_, i) => i * moving.step)
  const frames: Frame[] = []
  let expected = 0
  while (frames.length < wanted.length) {
    const next = wanted.slice(frames.length, frames.length + framesAtOnce)
    frames.push(...(await Promise.all(next.map((i) => redrawFrame(moving, i, size, square)))))
    const bytes = frames.reduce((all, { picture }) => all + picture.length + frameHeaderBytes, 0)
    expected = (bytes / frames.length) * wanted.length
    // with some room, because the frames after these may be smaller
    if (bytes > mostBytes || expected > mostBytes * 1.5) return { frames: undefined, expected }
  }
  return { frames, expected }
}

/** Undefined if the picture has only one frame, or can't be made small enough: then it becomes a still one. */
const fitMoving = async (
  content: Uint8Array,
  header: PictureHeader,
  needs: PictureNeeds,
): Promise<FittedPicture | undefined> => {
  const decoder = new ImageDecoder({ data: new Uint8Array(content), type: `image/${header.kind}` })
  try {
    await decoder.tracks.ready
    await decoder.completed
    const { frameCount = 1, repetitionCount = 0 } = decoder.tracks.selectedTrack ?? {}
    if (frameCount === 1) return undefined
    if (needs.longest && frameCount > needs.longest.frames) throw new CoreError(needs.longest.refusal)
    const step = needs.longest ? 1 : Math.ceil(frameCount / mostFramesKept)
    // 0 repeats it forever
    const repeats = Number.isFinite(repetitionCount) ? repetitionCount + 1 : 0
    for (let scale = 1; ; ) {
      const size = sizeFor(header, needs, scale)
      if (scale < 1 && Math.max(size.width, size.height) < leastMovingSide) return undefined
      const { frames, expected } = await redraw({ decoder, frameCount, step }, size, needs)
      if (frames) return { content: animatedWebp(size.width, size.height, frames, repeats), ...size }
      scale = nextScale(scale, expected, needs.mostBytes)
    }
  } catch (error) {
    throw error instanceof CoreError ? error : new CoreError(needs.unreadable)
  } finally {
    decoder.close()
  }
}

export const fitPicture = async (content: Uint8Array, needs: PictureNeeds): Promise<FittedPicture> => {
  const header = readPictureHeader(content)
  if (!header) throw new CoreError(needs.unreadable)
  const { kind, width, height, mayBeAnimated } = header
  const fits =
    width <= needs.mostWidth &&
    height <= needs.mostHeight &&
    content.length <= needs.mostBytes &&
    (!needs.square || width === height)
  const mayHaveTooManyFrames = mayBeAnimated && needs.longest !== undefined
  // photos may be stored rotated, and a BMP is many times larger than necessary
  if (fits && !mayHaveTooManyFrames && kind !== 'jpeg' && kind !== 'bmp' && !hasMetadata(content))
    return { content, width, height }
  if (!canBeDecoded(header)) throw new CoreError(needs.tooBig)
  const moving = mayBeAnimated ? await fitMoving(content, header, needs) : undefined
  return moving ?? fitStill(content, needs)
}

/** The first frame of an animation. A still picture is returned as it is. */
export const stillOf = async (content: Uint8Array) => {
  const header = readPictureHeader(content)
  if (!header?.mayBeAnimated || !canBeDecoded(header)) return content
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(content)]))
  try {
    return await draw(bitmap, bitmap, bitmap, undefined, stillQuality)
  } finally {
    bitmap.close()
  }
}
