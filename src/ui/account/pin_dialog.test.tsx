import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { confirmWithPin } from './pin_dialog'

test('whoever typed a wrong PIN is told so, and can give up', async () => {
  const checkPin = () => {
    throw new CoreError('Wrong PIN. 4 tries left.')
  }
  connectFakeCore({ hasPin: true, usesPassphrase: false, checkPin })
  draw(null)
  const passed = confirmWithPin('Your words open your account.')
  await page.getByRole('textbox', { name: 'PIN' }).fill('0417')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Wrong PIN. 4 tries left.')
  await userEvent.keyboard('{Escape}')
  expect(await passed).toBe(false)
})
