/** Combines still WebP pictures into an animated one, because browsers can encode only still ones. */
import { Reader, Writer } from '../../src/core_bridge/wire'

export interface Frame {
  /** A whole WebP file. */
  readonly picture: Uint8Array
  readonly ms: number
}

const latin1 = new TextDecoder('latin1')

const fourLetters = (out: Writer, name: string) => {
  for (const letter of name) out.byte(letter.charCodeAt(0))
}

const u24 = (out: Writer, value: number) => {
  for (const shift of [0, 8, 16]) out.byte((value >> shift) & 255)
}

/** Writes a chunk. Each begins at an even position. */
const chunk = (out: Writer, name: string, content: Uint8Array) => {
  fourLetters(out, name)
  out.bytes(content) // writes the length first
  if (content.length % 2 === 1) out.byte(0)
}

/** "RIFF", the length and "WEBP". */
const headerBytes = 12

/** Copies the picture and its transparency, without the file's header. */
const copyPicture = (out: Writer, file: Uint8Array) => {
  const from = new Reader(file, headerBytes)
  while (from.position + 8 <= file.length) {
    const name = latin1.decode(from.slice(4))
    const content = from.slice(from.u32())
    if (['ALPH', 'VP8 ', 'VP8L'].includes(name)) chunk(out, name, content)
    if (content.length % 2 === 1 && from.position < file.length) from.byte()
  }
}

/** Every frame covers the whole picture. With 0 repeats the animation never ends. */
export const animatedWebp = (width: number, height: number, frames: readonly Frame[], repeats = 0) => {
  const head = new Writer()
  const [moves, isTransparent] = [0b10, 0b10000]
  head.u32(moves | isTransparent)
  u24(head, width - 1)
  u24(head, height - 1)

  const animation = new Writer()
  animation.u32(0) // transparent background
  animation.byte(repeats & 255)
  animation.byte(repeats >> 8)

  const content = new Writer()
  fourLetters(content, 'WEBP')
  chunk(content, 'VP8X', head.finish())
  chunk(content, 'ANIM', animation.finish())
  for (const { picture, ms } of frames) {
    const frame = new Writer(picture.length + 32)
    u24(frame, 0) // from the left
    u24(frame, 0) // from the top
    u24(frame, width - 1)
    u24(frame, height - 1)
    u24(frame, ms)
    frame.byte(0b10) // replaces the frame before it instead of being drawn over it
    copyPicture(frame, picture)
    chunk(content, 'ANMF', frame.finish())
  }
  const file = new Writer(content.finish().length + 8)
  chunk(file, 'RIFF', content.finish())
  return file.finish()
}
