/*
 * Opens member menus by right click in a home screen that runs on a fake core. One member has no
 * rights set on their view and the other can be kicked and banned, which shows how the flags shape
 * the menu. The ban is then refused, to follow an error from the core to the notice.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

test('a member’s menu has the actions that the person may use; a refused one shows the reason', async () => {
  const person = (name: string, fields: Partial<core.MemberView>) =>
    make(core.MemberView, { userId: name, name, ...fields })
  const { fake } = startHome({
    members: [person('Bob', {}), person('Eve', { canKick: true, canBan: true })],
    answers: {
      removeMember: () => {
        throw new Error('you may not do that')
      },
    },
  })
  await key('member-Bob').click({ button: 'right' })
  const entries = page.getByRole('menuitem')
  await expect.element(entries).toHaveLength(3)
  // Bob's menu is closed first, so that the next right click starts without an open menu.
  await userEvent.keyboard('{Escape}')
  await key('member-Eve').click({ button: 'right' })
  await key('ban').click()
  await key('confirm-yes').click()
  await expect.element(page.getByText('Could not change Eve')).toBeVisible()
  // A ban is a removal with `banned` set. The request was sent although the answer was an error.
  expect(fake.asked('removeMember')).toEqual([{ communityId: 'garden', userId: 'Eve', banned: true }])
})
