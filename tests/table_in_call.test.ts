/** Tests a game that two people play during a call. */
import { expect, test } from 'vitest'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('a game started in a call can be joined by the other person, and shows when they are away', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Evening'))
  await ada.talkWith(bob)

  // This wait also passes at once if the notice was never shown, so it only rules out a call while
  // Bob's acceptance is still pending.
  await ada.page.getByText('Waiting for Bob to accept').waitFor({ state: 'detached' })
  await ada.key('start-call').click()
  await bob.key('call-accept').click()
  await ada.startGame('chess')

  await bob.page.getByRole('treeitem', { name: /^Join, Chess/ }).click()
  await bob.key('board-panel').waitFor()
  await expect.poll(() => ada.key('table-header').textContent()).toContain('Chess')
  // Bob closes his window only after Ada's table shows the game, so "Away" is tested on a running
  // table that he had joined.
  await bob.close()
  await ada.page.getByText('Away', { exact: true }).first().waitFor()
  expect(ada.faults).toEqual([])
})
