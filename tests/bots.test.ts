/*
 * Follows one bot from its making to its first answer, in two windows. Ada creates a community and
 * a channel and sets up the bot there; Bob, who has joined, then finds its command in his composer
 * and gets its reply. Bob's part can't start before the bot runs, because he waits for a command
 * that the bot offers.
 */
import { expect, test } from 'vitest'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('an owner adds a bot from a template, and another member uses its command', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open({ theme: 'light' })])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))
  await ada.key('new-channel').click()
  await ada.field('channel-name').fill('games')
  await ada.key('channel-open').click()
  await ada.key('channel-create').click()

  await ada.key('community-menu').click()
  await ada.key('menu-bots').click()
  await ada.key('bot-add').click()
  await ada.key('bot-add-node').click()
  await ada.key('bot-template-fun').click()
  await ada.key('bot-enabled').click()
  await ada.key('bot-save').click()
  await ada.key('bot-save').waitFor({ state: 'detached' })
  await ada.page.getByText('On the server · running').waitFor()
  await ada.key('dialog-cancel').click()

  await bob.page.getByRole('treeitem', { name: 'games' }).click()
  await bob.key('composer').fill('/r')
  await bob.page.getByRole('option', { name: '/roll' }).waitFor()
  // Tab completes the typed `/r` to the offered `/roll`, and Enter then sends it.
  await bob.key('composer').press('Tab')
  await bob.key('composer').press('Enter')
  await bob.key('message').filter({ hasText: '🎲' }).waitFor()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
