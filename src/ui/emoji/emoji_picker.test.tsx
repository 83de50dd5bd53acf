import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { showComposerEmojiPicker } from '../composer/composer_emoji_picker'
import { pickReaction } from '../messages/quick_reactions'

const openComposerPicker = async () => {
  const typed = vi.fn()
  draw(<input aria-label="Message" defaultValue="good day" onChange={({ target }) => typed(target.value)} />)
  const field = page.getByLabelText('Message')
  await field.click()
  const element = field.element()
  if (!(element instanceof HTMLInputElement)) throw new Error('The composer is a field.')
  element.setSelectionRange(0, 4)
  showComposerEmojiPicker(element)
  await expect.element(key('emoji-picker')).toBeVisible()
  return { field, typed }
}

test('picked emoji replace the selected text, and the person can go on writing after them', async () => {
  const { field, typed } = await openComposerPicker()
  await page.getByRole('button', { name: '😀' }).click()
  await page.getByRole('tab', { name: 'Food' }).click()
  await page.getByRole('button', { name: '🍕' }).click()
  await userEvent.keyboard('!')
  await expect.element(field).toHaveValue('😀🍕! day')
  expect(typed).toHaveBeenLastCalledWith('😀🍕! day')
  await userEvent.keyboard('{Escape}')
  await expect.element(key('emoji-picker')).not.toBeInTheDocument()
})

test('people react with one of the quick emoji, with any other, or not at all', async () => {
  draw(<main />)
  const quick = pickReaction({ x: 100, y: 100 })
  await page.getByRole('button', { name: '🎉' }).click()
  expect(await quick).toBe('🎉')
  const other = pickReaction({ x: 100, y: 100 })
  await page.getByRole('button', { name: 'More reactions' }).click()
  await page.getByRole('button', { name: '😃' }).click()
  expect(await other).toBe('😃')
  const none = pickReaction({ x: 100, y: 100 })
  await expect.element(page.getByRole('button', { name: '🎉' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await none).toBeUndefined()
})
