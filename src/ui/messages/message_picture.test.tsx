/*
 * Checks the pictures in messages: the space they take up before and after loading, the sharing of
 * one request between views, the large view, and the text shown when loading fails. A fake core
 * supplies the bytes, at once or when the test decides. Loaded pictures are kept in
 * `messageImages`, which the tests share.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { drawPicture } from '../../../tests/pictures'
import { draw } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { MessageImage, messageImages } from './message_image'

const channel = { communityId: 'c', channelId: 'd' }

// What one test has loaded must not answer the requests of the next, which counts them or expects
// failures.
beforeEach(() => messageImages.clear())

/**
 * The size also serves as the message id, such as "1000/500", so that a fake core can tell the
 * images apart. Sizes in one call must differ, because the id is the React key too.
 */
const drawImages = (...sizes: readonly (readonly [width: number, height: number])[]) =>
  draw(
    <main>
      {sizes.map(([width, height]) => (
        <MessageImage
          key={`${width}/${height}`}
          {...channel}
          messageId={`${width}/${height}`}
          image={{ width, height }}
        />
      ))}
    </main>,
  )

const shownSizes = () =>
  [...document.querySelectorAll('[data-key=message-image]')].map((image) => {
    const { width, height } = image.getBoundingClientRect()
    return [Math.round(width), Math.round(height)]
  })

test('pictures take up their space before they are loaded, whatever size the message gives', async () => {
  // Each request leaves its `resolve` here and stays open, so the sizes can be measured while
  // nothing has loaded.
  const answers: ((picture: Uint8Array) => void)[] = []
  connectFakeCore({ lineImage: () => new Promise((resolve) => answers.push(resolve)) })
  drawImages([1000, 500], [200, 100], [500, 2000], [0, 0], [4_000_000_000, 1])
  // The longer side is limited to 360: 1000 × 500 shrinks by 0.36 to 360 × 180, and 500 × 2000 by
  // 0.18 to 90 × 360. The small 200 × 100 isn't enlarged. An unknown size gets a square, and the
  // extremely flat one is kept 24 high.
  const sizes = [
    [360, 180],
    [200, 100],
    [90, 360],
    [360, 360],
    [360, 24],
  ]
  await expect.poll(shownSizes).toEqual(sizes)
  await expect.poll(() => answers.length).toBe(sizes.length)
  // The loaded picture is 30 × 30, unlike any size that a message gave. The space must stay as it
  // was, or the list would jump.
  answers[0]?.(await drawPicture(30, 30))
  await expect.poll(() => document.querySelectorAll('img').length).toBe(1)
  expect(shownSizes()).toEqual(sizes)
})

test('a picture is fetched once for all views, and opens in the whole window', async () => {
  const picture = await drawPicture(220, 110)
  const fake = connectFakeCore({ lineImage: picture })
  const image = <MessageImage {...channel} messageId="220/110" image={{ width: 220, height: 110 }} />
  draw(
    <main>
      {image}
      {image}
    </main>,
  )
  await expect.poll(() => document.querySelectorAll('img')).toHaveLength(2)
  expect(fake.asked('lineImage')).toEqual([{ ...channel, messageId: '220/110' }])

  await page.getByRole('button', { name: 'Image' }).first().click()
  const large = page.getByRole('dialog', { name: 'Image' })
  await expect.element(large).toBeVisible()
  const surface = large.getByRole('img')
  const width = () => surface.element().getBoundingClientRect().width
  const before = width()
  surface
    .element()
    .dispatchEvent(
      new WheelEvent('wheel', { deltaY: -400, clientX: 600, clientY: 400, bubbles: true, cancelable: true }),
    )
  // There is no waiting here: the zoom has to take effect while the wheel event is being handled.
  expect(width()).toBeGreaterThan(before * 2)
  await surface.click()
  await expect.element(large).not.toBeInTheDocument()
})

test('files that are no pictures, or would fill the memory, are shown as missing', async () => {
  const huge = await drawPicture(8, 8)
  // the width and height in the header of a PNG file
  new DataView(huge.buffer).setUint32(16, 60_000)
  // 60,000 × 60,000 are 3.6 billion pixels, about 14 GB at four bytes each, though the file itself
  // is tiny.
  new DataView(huge.buffer).setUint32(20, 60_000)
  // The first 33 bytes, the PNG signature and the header chunk, stay intact. The size therefore
  // looks fine, and only decoding can fail.
  const damaged = (await drawPicture(8, 8)).fill(255, 33)
  // The keys are the ids that `drawImages` makes. "4/4" has no entry, so for that one the core
  // itself fails.
  const answers: Readonly<Record<string, Uint8Array>> = { '1/1': huge, '2/2': new Uint8Array([1]), '3/3': damaged }
  connectFakeCore({
    lineImage: ({ messageId }) => {
      const answer = answers[messageId]
      if (!answer) throw new CoreError('no such image')
      return answer
    },
  })
  drawImages([1, 1], [2, 2], [3, 3], [4, 4])
  await expect.poll(() => page.getByText('The image could not be loaded').elements().length).toBe(4)
})
