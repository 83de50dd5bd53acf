/*
 * Checks avatars against a fake core whose answers the tests choose. They cover the sharing of one
 * request between views, the exchange of a picture after `Pictures.refresh`, the refusal of a
 * large animation, and the letter that stands in for a picture.
 */
import { beforeAll, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { blinkingGif } from '../../../tests/pictures'
import { draw } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { Avatar } from './avatar'
import { Pictures } from './pictures'

let red: Uint8Array
let blue: Uint8Array

/**
 * Makes the bytes of an encoded picture, 8 by 8 pixels in one colour. The test below recognises it
 * by its natural width of 8.
 */
const paint = async (color: string) => {
  const canvas = new OffscreenCanvas(8, 8)
  const brush = canvas.getContext('2d')
  if (brush) brush.fillStyle = color
  brush?.fillRect(0, 0, 8, 8)
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
}

beforeAll(async () => {
  red = await paint('red')
  blue = await paint('blue')
})

const shown = () => [...document.querySelectorAll('img')].map(({ src }) => src)

test('a picture is fetched once for all views, and changes without disappearing', async () => {
  let picture: Uint8Array | undefined = red
  // Reads the variable at each request, so assigning `picture` changes what the next refresh
  // fetches.
  const fake = connectFakeCore({ avatar: () => picture })
  draw(
    <main>
      <Avatar id="ada" name="Ada" size={40} />
      <Avatar id="ada" name="Ada" size={20} />
    </main>,
  )
  await expect.poll(() => shown()).toHaveLength(2)
  // Two views of the same id lead to a single request.
  expect(fake.asked('avatar')).toEqual([{ userId: 'ada' }])
  const [first] = shown()
  const image = document.querySelector('img')
  await expect.poll(() => image?.naturalWidth).toBe(8)

  Pictures.refresh()
  await expect.poll(() => fake.asked('avatar')).toHaveLength(2)
  // The core was asked again but gave the same bytes, so both views keep their source.
  expect(shown()).toEqual([first, first])

  picture = blue
  Pictures.refresh({ account: 'ada' })
  await expect.poll(() => shown()[0]).not.toBe(first)
  // The source is new but the element is the same one, so the picture was replaced in place and
  // never gave way to the letter.
  expect(document.querySelector('img')).toBe(image)

  picture = undefined
  Pictures.refresh({ account: 'ada' })
  await expect.element(page.getByText('A').first()).toBeVisible()
})

test('nobody slows down the windows of others by a large animation as their picture', async () => {
  // Only the size differs: 2000 by 2000 pixels is refused and leaves the letter E, while 256 by
  // 256 is shown.
  connectFakeCore({ avatar: ({ userId }) => (userId === 'eve' ? blinkingGif(2000, 2000) : blinkingGif(256, 256)) })
  draw(
    <main>
      <Avatar id="eve" name="Eve" size={40} />
      <Avatar id="finn" name="Finn" size={40} />
    </main>,
  )
  await expect.poll(() => document.querySelectorAll('img, canvas')).toHaveLength(1)
  await expect.element(page.getByText('E')).toBeVisible()
})

test('without a picture there is the first letter of the name, marks and all', async () => {
  connectFakeCore({})
  draw(
    <main>
      <Avatar id="a" name="élan" size={40} />
      <Avatar id="b" name="👩‍🚀 Sally" size={40} />
      <Avatar id="c" name="" size={40} />
    </main>,
  )
  // The astronaut consists of several code points but counts as one letter, and an empty name
  // gives a question mark.
  await expect.poll(() => document.querySelector('main')?.textContent).toBe('É👩‍🚀?')
})
