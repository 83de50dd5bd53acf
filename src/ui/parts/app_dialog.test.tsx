/*
 * Checks that keys pressed while a dialog saves are neither lost nor change the values being
 * saved. They are inserted afterwards: in the composer on success, in the dialog's field on
 * failure.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, garden, startHome } from '../../../tests/home'
import { field, key } from '../../../tests/views'
import { CoreError } from '../../core_bridge/native_core'

test.each([
  ['succeeds', 'the composer', undefined, () => key('composer'), 'hello\nyou'],
  ['fails', 'the dialog', new CoreError('the connection is gone'), () => field('name'), 'Planshelloyou'],
])('what is typed while a dialog saves and %s comes into %s', async (_how, _where, error, goal, text) => {
  // Stays pending until the test settles it, so the dialog is busy long enough for its notice
  // about the wait.
  const saving = Promise.withResolvers<number>()
  const own = { ...garden, canManage: true, channels: [channel('general', { canSend: true })] }
  startHome({
    communities: [own],
    answers: { createCategory: () => saving.promise, maxCategoryName: 40, sendTyping: undefined, findLink: undefined },
  })
  await key('community-menu').click()
  await key('category').click()
  await field('name').fill('Plans')
  // The first Enter submits "Plans", and everything after it is typed during the save. Backspace
  // turns "hellu" into "hell" before the "o".
  await userEvent.keyboard('{Enter}hellu{Backspace}o{Enter}you{Enter}')
  await expect.element(field('name')).toHaveValue('Plans')
  // only after some seconds, since most nodes answer at once
  await expect.element(page.getByText('This is taking a little longer…')).toBeVisible()
  if (error) saving.reject(error)
  else saving.resolve(1)
  await expect.element(goal()).toHaveValue(text)
})
