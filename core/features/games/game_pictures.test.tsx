/*
 * Compares results by identity, so an equal copy of the untouched drawing, or of the photo cleaned
 * in the first call, would fail.
 */
import { expect, test } from 'vitest'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { drawPicture, takePhoto } from '../../../tests/pictures'
import { CleanedPictures } from './game_pictures'

test('photos in a game lose their metadata; pictures without any stay as they are', async () => {
  const drawing = await drawPicture(300, 200)
  const pictures = new CleanedPictures()
  const given = [await takePhoto(2400, 1600), drawing]
  const [photo = new Uint8Array(), same] = await pictures.of(given)
  // The sides are swapped against the 2400 by 1600 that takePhoto was given.
  expect(readPictureHeader(photo)).toMatchObject({ width: 1600, height: 2400 })
  expect(new TextDecoder('latin1').decode(photo)).not.toContain('Exif')
  expect(same).toBe(drawing)
  // saving again gives the same file
  expect((await pictures.of(given))[0]).toBe(photo)
})
