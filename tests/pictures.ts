/** Creates pictures for tests of views, with the browser's canvas. */

export const drawPicture = async (width: number, height: number, type = 'image/png') => {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new Error('nothing to draw on')
  const colors = context.createLinearGradient(0, 0, width, height)
  colors.addColorStop(0, '#3ddc97')
  colors.addColorStop(1, '#0984e3')
  context.fillStyle = colors
  context.fillRect(0, 0, width, height)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type))
  if (blob?.type !== type) throw new Error(`the browser makes no ${type}`)
  return new Uint8Array(await blob.arrayBuffer())
}

/** Exif data with the orientation "rotate by 90°". */
const photoData = new Uint8Array([
  ...[0xff, 0xe1, 0, 34, ...new TextEncoder().encode('Exif\0\0MM'), 0, 42, 0, 0, 0, 8],
  ...[0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
])

/** A photo from a camera that was held sideways: it is shown rotated, with width and height exchanged. */
export const takePhoto = async (width: number, height: number) => {
  const plain = await drawPicture(width, height, 'image/jpeg')
  return new Uint8Array([...plain.subarray(0, 2), ...photoData, ...plain.subarray(2)])
}

const gifHead = (width: number, height: number) => [
  ...[0x47, 0x49, 0x46, 0x38, 0x39, 0x61, width & 255, width >> 8, height & 255, height >> 8],
  // two colours: red and blue
  ...[0x80, 0, 0, 255, 0, 0, 0, 0, 255],
  ...[0x21, 0xff, 11, ...new TextEncoder().encode('NETSCAPE2.0'), 3, 1, 0, 0, 0],
]

/** A frame of one pixel in one of the two colours, shown for a tenth of a second. */
const gifFrame = (color: 0 | 1) => [
  ...[0x21, 0xf9, 4, 0, 10, 0, 0, 0],
  ...[0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, color === 0 ? 0x44 : 0x4c, 1, 0],
]

/** An endless GIF in which one pixel is red and blue in turn. */
export const blinkingGif = (width = 1, height = 1) =>
  new Uint8Array([...gifHead(width, height), ...gifFrame(0), ...gifFrame(1), 0x3b])
