/*
 * Draws pictures from raw bytes and polls the page for the outcome, since decoding ends some time
 * after the first drawing.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { blinkingGif } from '../../../tests/pictures'
import { draw } from '../../../tests/views'
import { setReduceMotion } from '../../toolkit/motion'
import { SizedPicture } from './sized_picture'

// The setting outlives a test, so it is put back even if one fails halfway.
afterEach(() => setReduceMotion(true))

test('an animation shows only its first frame while reduced motion is on', async () => {
  draw(<SizedPicture bytes={blinkingGif()} width={20} height={20} label="GIF" />)
  // A canvas is 300 wide by default, so 1 proves that `FirstFrame` has decoded the picture and
  // taken over its width.
  await expect.poll(() => document.querySelector('canvas')?.width).toBe(1)
  setReduceMotion(false)
  await expect.poll(() => document.querySelector('img')?.naturalWidth).toBe(1)
  await expect.element(page.getByRole('img', { name: 'GIF' })).toBeVisible()
})

test('an SVG drawing is not accepted as a picture', async () => {
  const onBroken = vi.fn()
  const drawing = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  draw(<SizedPicture bytes={drawing} width={20} height={20} onBroken={onBroken} />)
  await expect.poll(() => onBroken.mock.calls.length).toBe(1)
})
