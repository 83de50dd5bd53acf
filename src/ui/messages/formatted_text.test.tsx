import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { FormattedText } from './formatted_text'
import { LinkPreviewBox } from './link_preview_box'

const ada = 'ada00000000000000000000000'
const me = 'me000000000000000000000000'

test('spoilers are not in the page until one is clicked; then all spoilers of that message are shown', async () => {
  draw(
    <>
      <FormattedText text="It was ||the **gardener**|| with ||a rake||" ownId={me} />
      <FormattedText text="||Another message||" ownId={me} />
    </>,
  )
  const spoilers = page.getByRole('button', { name: 'Spoiler, tap to show' })
  await expect.element(spoilers.first()).toBeVisible()
  expect(document.body.textContent).not.toMatch(/gardener|rake/)
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('It was the gardener with a rake')).toBeVisible()
  expect(spoilers.elements()).toHaveLength(1)
})

test('people are mentioned by name, community emoji by their picture, code stays as it is', async () => {
  draw(
    <FormattedText
      text={`<@${ada}> <@${me}> :wave: :none: \`<@${ada}>\``}
      mentions={[{ userId: ada, name: 'Ada' }]}
      ownId={me}
      emojiOf={(name) => name === 'wave' && <img alt="wave" />}
    />,
  )
  await expect.element(page.getByText(`@Ada @me000000 :none: <@${ada}>`)).toBeVisible()
  await expect.element(page.getByAltText('wave')).toBeInTheDocument()
})

/** The characters of an element as they stand on the screen, from left to right. */
const asSeen = (element: Element) => {
  const [written] = element.childNodes
  const places = Array.from(element.textContent ?? '', (character, at) => {
    const range = new Range()
    if (written) range.setStart(written, at)
    if (written) range.setEnd(written, at + 1)
    return { character, left: range.getBoundingClientRect().left }
  })
  return places
    .sort((a, b) => a.left - b.left)
    .map(({ character }) => character)
    .join('')
}

test('no link looks like another one by characters that change the direction of writing', async () => {
  const backwards = '\u202e'
  draw(
    <>
      <FormattedText text={`${backwards}https://evil.example/moc.knab//:sptth`} ownId={me} />
      <FormattedText text={`https://evil.example/${backwards}moc.knab`} ownId={me} />
      <FormattedText text={`https://${backwards}moc.knab@evil.example`} ownId={me} />
    </>,
  )
  await expect.element(page.getByRole('link').first()).toBeVisible()
  const links = page.getByRole('link').elements()
  expect(links.map(asSeen)).toEqual(['https://evil.example/moc.knab//:sptth', 'https://evil.example/'])
})

test('a link that cannot be opened shows an error, and the page stays open', async () => {
  draw(<FormattedText text="See https://velwyn.example/a." ownId={me} />)
  await page.getByRole('link', { name: 'https://velwyn.example/a' }).click()
  await expect.element(page.getByText("Couldn't open the link: The browser couldn't be opened.")).toBeVisible()
})

test('a link has a menu of its own: that of the browser would open it inside of Velwyn', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const browsersMenu = vi.fn()
  const notice = ({ defaultPrevented }: Event) => defaultPrevented || browsersMenu()
  addEventListener('contextmenu', notice)
  draw(<FormattedText text="https://velwyn.example/a" ownId={me} />)
  await page.getByRole('link').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Copy link' }).click()
  expect(writeText).toHaveBeenCalledWith('https://velwyn.example/a')
  expect(browsersMenu).not.toHaveBeenCalled()
  removeEventListener('contextmenu', notice)
})

test.each(['javascript:alert(1)', 'https://['])('a preview whose address is %s is no link', async (address) => {
  const linked = { title: 'Free money', description: '', siteName: '', pictureWidth: 0, pictureHeight: 0 }
  draw(<LinkPreviewBox page={{ ...linked, address }} />)
  await expect.element(page.getByText('Free money')).toBeVisible()
  expect(page.getByRole('link').elements()).toEqual([])
})

test('a message with thousands of lines is only a few screens high, and scrolls', async () => {
  draw(
    <div>
      <FormattedText text={`${'a\n'.repeat(1900)}the end`} ownId={me} />
    </div>,
  )
  await expect.element(page.getByText('the end')).toBeInTheDocument()
  const text = document.querySelector<HTMLElement>('#root > div > div')
  expect(text?.offsetHeight).toBe(4000)
  expect(text?.scrollHeight).toBeGreaterThan(20_000)
})
