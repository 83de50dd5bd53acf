/*
 * Drives the PIN dialog with a faked core that refuses the PIN, and checks that the error appears
 * and that Escape yields false.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { confirmWithPin } from './pin_dialog'

test('a wrong PIN shows an error, and the dialog can be cancelled', async () => {
  const checkPin = () => {
    throw new CoreError('Wrong PIN. 4 tries left.')
  }
  connectFakeCore({ hasPin: true, usesPassphrase: false, checkPin })
  draw(null)
  // Not awaited here: the promise settles only when the dialog closes, which the last key press
  // brings about.
  const passed = confirmWithPin('Your words open your account.')
  await page.getByRole('textbox', { name: 'PIN' }).fill('0417')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Wrong PIN. 4 tries left.')
  await userEvent.keyboard('{Escape}')
  expect(await passed).toBe(false)
})
