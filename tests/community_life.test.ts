/*
 * Takes a community through its whole life in a wide and a narrow window. Ada creates it, Bob
 * joins, she sorts the channels and both talk; then she makes him the owner and leaves. The steps
 * build on each other, and the order of channels is checked in Bob's window, though Ada changed it
 * in hers.
 */
import { expect, test } from 'vitest'
import { TestPeople, type WindowPerson } from './people'

const people = await TestPeople.start()

/** A community in the bar of communities. */
const tile = (person: WindowPerson, community: string) =>
  person.key('community-rail').getByRole('button', { name: community })

test('two people share a community, sort its channels and write to each other; one hands it over and leaves', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open({ width: 390, height: 800 })])
  await Promise.all([ada.createAccount(), bob.createAccount()])

  await bob.join(await ada.createCommunity('Gardeners'))

  await ada.key('new-channel').click()
  await ada.field('channel-name').fill('seeds')
  await ada.key('channel-encrypted').click()
  await ada.key('channel-create').click()
  await ada.channel('seeds').click()
  // The shortcut acts on the channel clicked just before. `seeds` was created after `general`, so
  // one step up makes it the first.
  await ada.page.keyboard.press('Alt+ArrowUp')
  await bob.key('fold-channels').click()
  // an empty name matches all channels
  await expect.poll(() => bob.channel('').allTextContents()).toEqual(['seeds', 'general'])

  await ada.talkWith(bob)

  await tile(ada, 'Gardeners').click()
  await ada.key('member-panel').getByText('Bob', { exact: true }).click({ button: 'right' })
  await ada.key('owner').click()
  await ada.key('confirm-yes').click()
  await ada.page.getByText('Bob owns Gardeners now.').waitFor()
  await ada.key('community-menu').click()
  await ada.key('menu-leave-community').click()
  await ada.key('confirm-yes').click()
  // Her tile disappears without a reload of the page.
  await tile(ada, 'Gardeners').waitFor({ state: 'detached' })
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
