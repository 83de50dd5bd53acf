/**
 * Reads a picture's kind, its size and whether it may be animated, without decoding it: a small file can have a picture that
 * fills the memory. File names and types from other people aren't trusted.
 */

export interface PictureHeader {
  readonly kind: 'png' | 'jpeg' | 'webp' | 'gif' | 'bmp'
  readonly width: number
  readonly height: number
  readonly mayBeAnimated: boolean
}

const hasWord = (data: DataView, at: number, word: string) => {
  for (let i = 0; i < word.length; i++) if (data.getUint8(at + i) !== word.charCodeAt(i)) return false
  return true
}

/** Where a PNG's second chunk begins. The first one has the size. */
const pngRest = 33

/** An animated PNG has the chunk `acTL` before its first picture. */
const readPng = (data: DataView): PictureHeader => {
  let mayBeAnimated = false
  for (let at = pngRest; at + 8 <= data.byteLength && !hasWord(data, at + 4, 'IDAT'); at += data.getUint32(at) + 12) {
    mayBeAnimated ||= hasWord(data, at + 4, 'acTL')
  }
  return { kind: 'png', width: data.getUint32(16), height: data.getUint32(20), mayBeAnimated }
}

/** Thrown for malformed pictures: a browser may read them differently, and find another size. */
const malformed = () => new RangeError('a malformed picture')

/** The first byte of each block of a GIF. */
const gifBlocks = { picture: 0x2c, extension: 0x21, end: 0x3b }

/** Returns the size of the largest picture in the file, because browsers reserve memory for that, whatever the header says. */
const readGif = (data: DataView): PictureHeader => {
  const colourTableBytes = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let [width, height] = [data.getUint16(6, true), data.getUint16(8, true)]
  let at = 13 + colourTableBytes(data.getUint8(10))
  while (at < data.byteLength && data.getUint8(at) !== gifBlocks.end) {
    const block = data.getUint8(at)
    if (block === gifBlocks.picture) {
      width = Math.max(width, data.getUint16(at + 1, true) + data.getUint16(at + 5, true))
      height = Math.max(height, data.getUint16(at + 3, true) + data.getUint16(at + 7, true))
      at += 11 + colourTableBytes(data.getUint8(at + 9))
    } else if (block === gifBlocks.extension) at += 2
    else throw malformed()
    // skip the block's parts: each begins with its length, and an empty one is the last
    while (data.getUint8(at) > 0) at += 1 + data.getUint8(at)
    at++
  }
  return { kind: 'gif', width, height, mayBeAnimated: true }
}

const readWebp = (data: DataView): PictureHeader => {
  const uint24 = (at: number) => data.getUint16(at, true) | (data.getUint8(at + 2) << 16)
  const still = { kind: 'webp', mayBeAnimated: false } as const
  if (hasWord(data, 12, 'VP8X')) {
    const mayBeAnimated = (data.getUint8(20) & 0b10) !== 0
    return { kind: 'webp', width: uint24(24) + 1, height: uint24(27) + 1, mayBeAnimated }
  }
  if (hasWord(data, 12, 'VP8L')) {
    const sizes = data.getUint32(21, true)
    return { ...still, width: (sizes & 0x3fff) + 1, height: ((sizes >>> 14) & 0x3fff) + 1 }
  }
  if (!hasWord(data, 12, 'VP8 ')) throw malformed()
  return { ...still, width: data.getUint16(26, true) & 0x3fff, height: data.getUint16(28, true) & 0x3fff }
}

/** Of a JPEG's markers, some begin the picture, and others a segment that is skipped. */
const beginsFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && !isSkipped(marker)
const isSkipped = (marker: number) => [0xc4, 0xcc, 0xdb, 0xdd, 0xfe].includes(marker) || (marker & 0xf0) === 0xe0

const readJpeg = (data: DataView): PictureHeader => {
  for (let at = 2; ; ) {
    const marker = data.getUint8(at + 1)
    if (data.getUint8(at) !== 0xff) throw malformed()
    if (beginsFrame(marker)) {
      return { kind: 'jpeg', width: data.getUint16(at + 7), height: data.getUint16(at + 5), mayBeAnimated: false }
    }
    // a marker may begin with any number of 0xff
    if (marker === 0xff) at++
    else if (isSkipped(marker)) at += 2 + data.getUint16(at + 2)
    else throw malformed()
  }
}

/** The height is negative if the lines are stored from top to bottom. */
const readBmp = (data: DataView): PictureHeader => ({
  kind: 'bmp',
  width: data.getInt32(18, true),
  height: Math.abs(data.getInt32(22, true)),
  mayBeAnimated: false,
})

const read = (data: DataView) => {
  if (data.getUint32(0) === 0x89504e47 && hasWord(data, 12, 'IHDR')) return readPng(data)
  if (hasWord(data, 0, 'GIF8')) return readGif(data)
  if (hasWord(data, 0, 'RIFF') && hasWord(data, 8, 'WEBPVP8')) return readWebp(data)
  if (data.getUint16(0) === 0xffd8) return readJpeg(data)
  // older formats, which aren't supported, have a shorter header
  if (hasWord(data, 0, 'BM') && data.getUint32(14, true) >= 40) return readBmp(data)
  return undefined
}

/** Returns undefined if the file is no picture of these kinds, or is cut off before its size. */
export const readPictureHeader = (bytes: Uint8Array): PictureHeader | undefined => {
  try {
    const header = read(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength))
    return header && header.width > 0 && header.height > 0 ? header : undefined
  } catch {
    // the file ends within the header
    return undefined
  }
}

/** The largest cameras make pictures of this size. */
const mostPixels = 110_000_000
/**
 * Animated pictures have a lower limit, because several of their frames are in memory at once. It also holds for all
 * pictures from others: Velwyn sends none that are larger.
 */
const mostAnimatedPixels = 24_000_000
/** The same for animated ones from others. A larger one slows down the whole window, because all its pixels are drawn for each frame. */
const mostMovingPixels = 2560 ** 2

/** Whether a picture that the person has chosen is small enough to be decoded. */
export const canBeDecoded = ({ width, height, mayBeAnimated }: PictureHeader) =>
  width * height <= (mayBeAnimated ? mostAnimatedPixels : mostPixels)

/** Whether a picture from another person can be shown without filling the memory or slowing down the window. */
export const isHarmlessPicture = (bytes: Uint8Array, most = mostAnimatedPixels) => {
  const header = readPictureHeader(bytes)
  if (!header) return false
  return header.width * header.height <= (header.mayBeAnimated ? Math.min(most, mostMovingPixels) : most)
}
