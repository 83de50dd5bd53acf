import { afterAll, beforeAll, expect, test } from 'vitest'
import { People, type Person } from './people'

let people: People

beforeAll(async () => {
  people = await People.gather()
})

afterAll(() => people.leave())

/** Opens the menu of a member, beside whose row stands a button for it. */
const menuOf = (person: Person, name: string) =>
  person.key('member-panel').getByRole('button', { name }).first().click({ button: 'right' })
const channel = (person: Person, name: string) => person.page.getByRole('treeitem', { name })

test('an owner has somebody keep order: who names channels, lets some in, calms people down and takes them back', async () => {
  const [ada, bob, cleo] = [people.person('Ada'), people.person('Bob'), people.person('Cleo')]
  await Promise.all([ada.open(), bob.open({ theme: 'light' }), cleo.open({ width: 390, height: 800 })])
  await Promise.all([ada.createAccount(), bob.createAccount(), cleo.createAccount()])
  const link = await ada.createCommunity('Gardeners')
  await Promise.all([bob.join(link), cleo.join(link)])

  await ada.key('community-menu').click()
  await ada.key('roles').click()
  await ada.key('role-new').click()
  await ada.field('role-name').fill('Keepers')
  for (const name of ['kick', 'ban', 'manageRoles', 'manageChannels']) await ada.key(`permission-${name}`).click()
  await ada.key('role-save').click()
  await ada.key('role-1').waitFor()
  await ada.page.getByRole('button', { name: 'Close' }).click()
  await menuOf(ada, 'Bob')
  await ada.key('roles').click()
  await ada.key('member-role-1').click()
  await ada.page.getByRole('button', { name: 'Close' }).click()

  await bob.key('new-channel').click()
  await bob.field('channel-name').fill('greenhuose')
  await bob.key('channel-voice').click()
  await bob.key('channel-private').click()
  await bob.key('channel-create').click()
  await channel(bob, 'greenhuose').click({ button: 'right' })
  await bob.key('settings').click()
  await bob.field('channel-name').fill('greenhouse')
  await bob.key('settings-permissions').click()
  await bob.key('permissions-add').getByRole('combobox').fill('Cleo')
  await bob.page.getByRole('option', { name: 'Cleo' }).click()
  await bob.key('permission-view').getByText('Allow').click()
  await bob.key('channel-save').click()
  await cleo.key('fold-channels').click()
  await channel(cleo, 'greenhouse').click()

  await bob.page.getByRole('button', { name: 'Close' }).click()
  await menuOf(bob, 'Cleo')
  await bob.key('timeout').click()
  await bob.field('timeout-reason').fill('Water first')
  await bob.key('timeout-save').click()
  await cleo.page.getByText('Reason: Water first').waitFor()
  await menuOf(bob, 'Cleo')
  await bob.key('untimeout').click()
  await cleo.key('composer').waitFor()

  await menuOf(bob, 'Cleo')
  await bob.key('ban').click()
  await bob.key('confirm-yes').click()
  await cleo.page.getByText("You can't see this community anymore.").waitFor()
  await bob.key('community-menu').click()
  await bob.key('bans').click()
  await bob.key('unban').click()
  await bob.key('confirm-yes').click()
  await bob.page.getByText('No one is banned').waitFor()
  await cleo.join(link)
  expect([...ada.faults, ...bob.faults, ...cleo.faults]).toEqual([])
})
