/*
 * Takes one community through its life with three people in three windows. Ada builds it and gives
 * out roles, Bob uses his role to remove Cleo, and then Ada hands the community to Bob and leaves.
 * The steps build on each other: the message must exist before the others join, and Bob must have
 * his role before he can kick.
 */
import { expect, test } from 'vitest'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('a community is created, searched, moderated, handed over and left', async () => {
  const [ada, bob, cleo] = [people.person('Ada'), people.person('Bob'), people.person('Cleo')]
  // Cleo's window is narrower than the 720 pixels that `join` checks for, so she joins through the
  // drawer.
  await Promise.all([ada.open(), bob.open({ theme: 'light' }), cleo.open({ width: 390, height: 800 })])
  await Promise.all([ada.createAccount(), bob.createAccount(), cleo.createAccount()])
  const link = await ada.createCommunity('Gardeners')
  await ada.key('new-channel').click()
  await ada.field('channel-name').fill('tips')
  await ada.key('channel-open').click()
  await ada.key('channel-create').click()
  await ada.channel('tips').click()
  await ada.key('composer').fill('The key lies under the flowerpot')
  await ada.page.keyboard.press('Enter')
  await ada.page.getByText('under the flowerpot').waitFor()
  await Promise.all([bob.join(link), cleo.join(link)])

  // a new member can search messages from before they joined
  await bob.key('search').click()
  await bob.field('search-query').fill('flower')
  await bob.key('search-hit').click()
  await bob.message('under the flowerpot').waitFor()

  // Cleo's role ranks above Bob's, because it is older. It doesn't protect her, since it gives no power.
  await ada.key('community-menu').click()
  await ada.key('roles').click()
  // The roles are created in this order, which makes Friends the older one. An empty permission
  // means that no permission is clicked.
  for (const [name, permission] of [
    ['Friends', ''],
    ['Keepers', 'kick'],
  ] as const) {
    await ada.key('role-new').click()
    await ada.field('role-name').fill(name)
    if (permission) await ada.key(`permission-${permission}`).click()
    await ada.key('role-save').click()
    await ada.page.getByText(name).first().waitFor()
  }
  await ada.page.getByRole('button', { name: 'Close' }).click()
  for (const [name, role] of [
    ['Cleo', 'Friends'],
    ['Bob', 'Keepers'],
  ] as const) {
    await ada.openMenuOf(name)
    await ada.key('roles').click()
    await ada.page.getByRole('checkbox', { name: role }).click()
    await ada.page.getByRole('button', { name: 'Close' }).click()
  }
  // Tries once whether Bob's menu offers to kick Cleo. If it does, the menu stays open for the
  // click that follows the poll. If not, Escape closes it, so that the next attempt opens a new
  // one.
  const mayKickCleo = async () => {
    await bob.openMenuOf('Cleo')
    await bob.page.getByRole('menu').waitFor()
    // `isVisible` answers at once without waiting, so the menu has to be there first.
    const mayKick = await bob.key('kick').isVisible()
    if (!mayKick) await bob.page.keyboard.press('Escape')
    return mayKick
  }
  // Bob's window learns about his new role with a delay, so one look isn't enough.
  await expect.poll(mayKickCleo).toBe(true)
  await bob.key('kick').click()
  await bob.key('confirm-yes').click()
  await cleo.page.getByText("You can't see this community anymore.").waitFor()

  await ada.openMenuOf('Bob')
  await ada.key('owner').click()
  await ada.key('confirm-yes').click()
  await ada.page.getByText('Bob owns Gardeners now.').waitFor()
  await ada.key('community-menu').click()
  await ada.key('menu-leave-community').click()
  await ada.key('confirm-yes').click()
  await bob.page.getByText('under the flowerpot').waitFor()
  // only an owner has this in the menu
  await bob.key('community-menu').click()
  // The click waits until the entry exists, and so also checks that the ownership has reached Bob.
  await bob.key('move').click()
  expect([...ada.faults, ...bob.faults, ...cleo.faults]).toEqual([])
})
