/*
 * Runs the GIF dialog in a browser against a fake core. One test holds the answers back and
 * releases them in an order of its choice, the other lets the search fail. Both open the dialog
 * through `showGifPicker`, as the application does.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { drawPicture } from '../../../tests/pictures'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showGifPicker } from './gif_picker'

test('only the result of the last GIF search is shown, even if it is answered first', async () => {
  const gif = { id: 'g', address: 'large', preview: 'small', width: 100, height: 50 }
  // Keeps the `resolve` of each search under its title, so that the test decides when each one is
  // answered.
  const answers = new Map<string, () => void>()
  const picture = await drawPicture(100, 50)
  const fake = connectFakeCore({
    gifBytes: picture,
    gifSearch: ({ query, stickers }) =>
      new Promise((resolve) => {
        // For GIFs with an empty query this is "gif " with the space at its end, which is the key
        // of the search that runs on opening.
        const title = `${stickers ? 'sticker' : 'gif'} ${query}`
        answers.set(title, () => resolve({ items: [{ ...gif, title, preview: title }], more: false }))
      }),
  })
  draw(null)
  const choice = showGifPicker()
  await page.getByPlaceholder('Search GIFs').fill(' wave ')
  // Searches at once, without waiting for the typing pause.
  await userEvent.keyboard('{Enter}')
  await page.getByRole('button', { name: 'Stickers' }).click()
  // The three are the search on opening, the one by Enter and the one by the switch to stickers.
  await expect.poll(() => answers.size).toBe(3)
  // The newest search is answered first, so the two older answers come late and must not replace
  // its result.
  for (const title of ['sticker wave', 'gif wave', 'gif ']) answers.get(title)?.()
  await expect.element(page.getByRole('button', { name: 'sticker wave' })).toBeVisible()
  expect(key('gif').elements()).toHaveLength(1)
  await key('gif').click()
  expect((await choice)?.address).toBe('large')
  // The spaces around "wave" are trimmed, and the query is kept when the tab changes.
  expect(fake.asked('gifSearch').at(-1)).toMatchObject({ query: 'wave', stickers: true })
})

test('a GIF search that is refused says why', async () => {
  connectFakeCore({
    gifSearch: () => {
      throw new CoreError("GIFs aren't set up on this node")
    },
  })
  draw(null)
  // Not awaited, because the promise settles only when the dialog closes, and this one stays open.
  showGifPicker()
  await expect.element(page.getByRole('alert')).toHaveTextContent("GIFs aren't set up on this node")
})
