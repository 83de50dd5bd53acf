/*
 * Checks that the button for deleting a community stays disabled until its name is typed, and that
 * confirming resolves to true.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { confirmDeleteCommunity } from './delete_community_dialog'

test('a community is only deleted after typing its exact name', async () => {
  draw(<main />)
  const confirmed = confirmDeleteCommunity({ name: 'Book Club', memberCount: 3 })
  const name = page.getByLabelText('Type Book Club to confirm')
  const button = key('community-delete')
  // Upper and lower case have to match.
  await name.fill('book club')
  await expect.element(button).toBeDisabled()
  // Spaces around the name are ignored.
  await name.fill(' Book Club ')
  await button.click()
  expect(await confirmed).toBe(true)
})
