/*
 * Draws the home screen with a made-up community and works on its channel list as a person would.
 * The first test covers what is visible, folding and the menu; the second moves channels and
 * compares the requests that reach the fake core.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { garden, row, startHome } from '../../../tests/home'

test('the channel list shows what the person may see, and remembers folded categories', async () => {
  // The folded `Outside` later shows 2, so exactly one of its channels is counted.
  const channels = garden.channels.map((channel) => ({ ...channel, unreadCount: 2 }))
  const { settings } = startHome({ communities: [{ ...garden, channels }] })
  await expect.element(row('seeds')).toBeVisible()
  await expect.element(row('staff')).not.toBeInTheDocument()
  await row('Outside').click()
  await expect.element(row('seeds')).not.toBeInTheDocument()
  expect(settings.get('collapsed:garden')).toBe('1')
  await expect.element(row('Outside')).toHaveTextContent('Outside2')
  // without the right to manage channels the menu only offers to mute
  await row('general').click({ button: 'right' })
  await expect.element(page.getByRole('menuitem')).toHaveLength(1)
})

test('people who manage a community can move channels with the mouse and the keyboard', async () => {
  const { fake } = startHome({ communities: [{ ...garden, canManage: true }], answers: { moveChannel: undefined } })
  // The dragged channel takes over the category and position of the row it is dropped on.
  await userEvent.dragAndDrop(row('general'), row('seeds'))
  await expect
    .poll(() => fake.asked('moveChannel'))
    .toEqual([{ communityId: 'garden', channelId: 'general', categoryId: 1, position: 0 }])
  // The click puts the focus on the row, which the key press needs. `seeds` is the first visible
  // channel of its category, so one step up leaves it for the end of the top group.
  await row('seeds').click()
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}')
  await expect
    .poll(() => fake.asked('moveChannel').at(-1))
    .toEqual({ communityId: 'garden', channelId: 'seeds', categoryId: undefined, position: 2 ** 30 })
})
