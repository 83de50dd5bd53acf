/*
 * Drives the tooltip with pointer and keyboard, and polls the open popover's text because a timer
 * delays it.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../tests/views'
import { showDialog } from './launchers'

test('the element under the pointer or with the keyboard’s focus shows its tooltip, also in a dialog', async () => {
  draw(null)
  showDialog(() => (
    <>
      <button type="button" data-tip="Save it">
        <span>S</span>
      </button>
      <button type="button" data-tip="Throw it away">
        T
      </button>
    </>
  ))
  const shown = () => document.querySelector(':popover-open')?.textContent
  // The pointer meets the span, which has no tip itself: `closest` finds the button's.
  await page.getByText('S', { exact: true }).hover()
  await expect.poll(shown).toBe('Save it')
  await userEvent.keyboard('{Tab}{Tab}')
  await expect.poll(shown).toBe('Throw it away')
  // Any keydown hides the tooltip, and focus that stays put doesn't reopen it.
  await userEvent.keyboard('x')
  await expect.poll(shown).toBeUndefined()
})
