/*
 * Checks the size read from a picture's bytes and which pictures are refused, using drawn pictures
 * and bytes altered to claim huge or contradictory sizes.
 */
import { expect, test } from 'vitest'
import { blinkingGif, drawPicture } from '../../tests/pictures'
import { isHarmlessPicture, readPictureHeader } from './picture_header'

test.each(['png', 'jpeg', 'webp'] as const)('the size of a %s is read from its first bytes', async (kind) => {
  const picture = await drawPicture(300, 170, `image/${kind}`)
  expect(readPictureHeader(picture)).toEqual({ kind, width: 300, height: 170, mayBeAnimated: false })
  expect(isHarmlessPicture(picture)).toBe(true)
})

test('a GIF may be animated', () => {
  expect(readPictureHeader(blinkingGif())).toEqual({ kind: 'gif', width: 1, height: 1, mayBeAnimated: true })
})

test('an animation that would slow down the window is refused, though a still picture of its size is shown', async () => {
  // 2560 × 2560 is exactly the limit for animations, and still allowed. 4000 × 4000 is 16,000,000
  // pixels: above that, but below the 24,000,000 for still pictures.
  expect(isHarmlessPicture(blinkingGif(2560, 2560))).toBe(true)
  expect(isHarmlessPicture(blinkingGif(4000, 4000))).toBe(false)
  expect(isHarmlessPicture(await drawPicture(4000, 4000))).toBe(true)
})

test('a picture that is larger than its header says is refused', () => {
  const huge = [0x20, 0x4e, 0x20, 0x4e] // 20,000 × 20,000 pixels
  // the GIF's header says one pixel, but the picture in it is larger
  const gif = blinkingGif()
  // The picture block has its width five bytes after its start, lowest byte first, and then its
  // height.
  gif.set(huge, gif.indexOf(0x2c) + 5)
  // before the real header, where browsers skip bytes up to the next marker, the file has a header of a small picture
  const frame = (size: readonly number[]) => [0xff, 0xc0, 0, 11, 8, ...size, 1, 1, 0x11, 0]
  // The zero stands where 0xff must be, so the reader throws instead of taking 1 × 1 from the
  // small header.
  const jpeg = new Uint8Array([0xff, 0xd8, 0, ...frame([0, 1, 0, 1]).slice(1), ...frame([0x4e, 0x20, 0x4e, 0x20])])
  for (const bytes of [gif, jpeg]) expect(isHarmlessPicture(bytes)).toBe(false)
})

test('files whose picture would fill the memory, that are cut off or that are no pictures are refused', async () => {
  const huge = await drawPicture(10, 10)
  // A PNG has its width at byte 16 and its height at byte 20, highest byte first.
  new DataView(huge.buffer).setUint32(16, 60_000)
  new DataView(huge.buffer).setUint32(20, 60_000)
  const vector = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10"/>')
  const cut = (await drawPicture(10, 10, 'image/jpeg')).slice(0, 40)
  for (const bytes of [huge, vector, cut, new Uint8Array()]) expect(isHarmlessPicture(bytes)).toBe(false)
})
