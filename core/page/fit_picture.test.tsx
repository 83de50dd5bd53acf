/*
 * Runs the fitting code on small made-up pictures and checks what comes out: size, format, bytes,
 * frames or single pixels. It needs real browser decoders and canvases. The tests share one set of
 * limits and a stricter one for emoji, and override single limits to force a case.
 */
import { expect, test } from 'vitest'
import { readPictureHeader } from '../../src/platform/picture_header'
import { blinkingGif, drawPicture, takePhoto } from '../../tests/pictures'
import { fitPicture, type PictureNeeds, stillOf } from './fit_picture'

const needs: PictureNeeds = {
  mostWidth: 800,
  mostHeight: 800,
  mostBytes: 100_000,
  unreadable: 'bad picture',
  tooBig: 'too large',
}
const longest = { frames: 300, refusal: 'too many files at once' } as const
/**
 * With `longest` set, a picture that may be animated is encoded anew even if it fits, and no
 * frames are skipped.
 */
const emoji = { ...needs, mostWidth: 128, mostHeight: 128, square: 'whole', longest } as const

const framesOf = async (content: Uint8Array) => {
  const decoder = new ImageDecoder({ data: new Uint8Array(content), type: 'image/webp' })
  await decoder.tracks.ready
  await decoder.completed
  const { frameCount = 0, repetitionCount } = decoder.tracks.selectedTrack ?? {}
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  const frames = []
  for (let i = 0; i < frameCount; i++) {
    const { image } = await decoder.decode({ frameIndex: i })
    // One pixel is enough to tell the frames' colors apart.
    context?.drawImage(image, 0, 0, 1, 1)
    const [red = 0, , blue = 0] = context?.getImageData(0, 0, 1, 1).data ?? []
    // The decoder gives durations in microseconds.
    frames.push({ color: red > blue ? 'red' : 'blue', ms: (image.duration ?? 0) / 1000 })
    image.close()
  }
  return { frames, repetitionCount }
}

test('a photo is made small and upright, and no longer tells where it was taken', async () => {
  const photo = await takePhoto(1600, 1000)
  const { content, width, height } = await fitPicture(photo, needs)
  // The photo is stored on its side, so upright it is 1000 by 1600; the height limit halves it to
  // 500 by 800.
  expect([width, height]).toEqual([500, 800])
  expect(readPictureHeader(content)).toMatchObject({ kind: 'webp', width: 500, height: 800 })
  expect(new TextDecoder('latin1').decode(content)).not.toContain('Exif')
  expect((await fitPicture(photo, { ...needs, mostBytes: 2000 })).content.length).toBeLessThanOrEqual(2000)
})

test('a picture that fits is left unchanged', async () => {
  const picture = await drawPicture(300, 200)
  // `toBe` asks for the very same array, not an equal copy.
  expect((await fitPicture(picture, needs)).content).toBe(picture)
})

test('a moving picture still moves when it is made to fit', async () => {
  const { content, ...size } = await fitPicture(blinkingGif(), emoji)
  expect(size).toEqual({ width: 1, height: 1 })
  expect(readPictureHeader(content)).toMatchObject({ kind: 'webp', mayBeAnimated: true })
  expect(await framesOf(content)).toEqual({
    frames: [
      { color: 'red', ms: 100 },
      { color: 'blue', ms: 100 },
    ],
    repetitionCount: Number.POSITIVE_INFINITY,
  })
  expect(readPictureHeader(await stillOf(content))?.mayBeAnimated).toBe(false)
  // Two frames against a limit of one: the refusal must come through as it is, not as "bad
  // picture".
  const short = { ...emoji, longest: { ...longest, frames: 1 } }
  await expect(fitPicture(blinkingGif(), short)).rejects.toThrow(longest.refusal)
})

test('an emoji is square, with its whole picture in the middle', async () => {
  const { content, ...size } = await fitPicture(await drawPicture(400, 100), emoji)
  expect(size).toEqual({ width: 128, height: 128 })
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(content)]))
  const context = new OffscreenCanvas(128, 128).getContext('2d')
  context?.drawImage(bitmap, 0, 0)
  // The picture is scaled by 0.32 to 128 by 32 and covers rows 48 to 80, so rows 10 and 118 are
  // empty margin.
  const opacityAt = (y: number) => context?.getImageData(64, y, 1, 1).data[3]
  expect([opacityAt(10), opacityAt(64), opacityAt(118)]).toEqual([0, 255, 0])
})

test('huge pictures are refused without decoding them, and so are files that aren’t pictures', async () => {
  const huge = await drawPicture(10, 10)
  // Overwrites only the width and height in the PNG header; the pixels stay those of a tiny
  // picture.
  new DataView(huge.buffer).setUint32(16, 60_000)
  new DataView(huge.buffer).setUint32(20, 60_000)
  await expect(fitPicture(huge, needs)).rejects.toThrow('too large')
  const hugeGif = blinkingGif()
  // A GIF has its size at bytes 6 and 8, lowest byte first.
  new DataView(hugeGif.buffer).setUint16(6, 8000, true)
  new DataView(hugeGif.buffer).setUint16(8, 8000, true)
  await expect(fitPicture(hugeGif, needs)).rejects.toThrow('too large')
  await expect(fitPicture(new TextEncoder().encode('<svg/>'), needs)).rejects.toThrow('bad picture')
  // The header survives the cut, so only decoding can fail. At 900 pixels it exceeds the limit of
  // 800; a fitting picture could be returned without being decoded.
  const cutOff = (await drawPicture(900, 900)).slice(0, 200)
  await expect(fitPicture(cutOff, needs)).rejects.toThrow('bad picture')
})
