/*
 * Checks when the strip offers to move the account to another node, and what ends the offer. It
 * takes two things: the home node is on this computer, and some community lives on a node
 * elsewhere that wasn't declined. The tests start a home screen with different values for these
 * and use the strip's buttons.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { garden, homeProps, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import { CoreError } from '../../core_bridge/native_core'

const here = 'http://127.0.0.1:20000'
const there = 'https://chat.example.org'
const atHome = { ...garden, communityId: 'diary', name: 'Diary', serverAddress: here }
const elsewhere = { ...garden, serverAddress: there }

test('an account on this computer is offered to move to the node of a community, and moves with one click', async () => {
  // One entry for each attempt: the first click fails and puts the error into the strip, the
  // second finds undefined and succeeds.
  const moves = [new CoreError("couldn't reach that node"), undefined]
  const { fake } = startHome({
    serverAddress: here,
    communities: [atHome, elsewhere],
    answers: {
      accountInfo: { ...homeProps.account, serverAddress: there },
      moveAccount: () => {
        const problem = moves.shift()
        if (problem) throw problem
      },
    },
  })
  await expect.element(key('home-offer')).toHaveTextContent('Move it to chat.example.org?')
  await key('home-offer-yes').click()
  await expect.element(key('home-offer')).toHaveTextContent('Could not move: ')
  await key('home-offer-yes').click()
  await expect.element(page.getByText('Your account lives at chat.example.org now.')).toBeVisible()
  // The move alone doesn't end the offer. `OwnHome` reads `accountInfo` again only on this event,
  // and then finds the new address.
  fake.post('eventStream', 'profile')
  await expect.element(key('home-offer')).not.toBeInTheDocument()
  expect(fake.asked('moveAccount')).toEqual([{ serverAddress: there }, { serverAddress: there }])
})

test('after declining to move, the person isn’t asked again', async () => {
  // Declining covers both nodes at once; otherwise this one would be offered next.
  const far = { ...elsewhere, communityId: 'far', serverAddress: 'https://far.example' }
  const { settings } = startHome({ serverAddress: here, communities: [elsewhere, far] })
  await key('home-offer-no').click()
  await expect.element(key('home-offer')).not.toBeInTheDocument()
  expect([...settings.values()].join()).toContain(there)
})

// Each case breaks one of the two conditions and keeps the home screen otherwise usable.
test.each([
  ['there is no community elsewhere', here, [atHome]],
  ['others can reach the home node', 'https://home.example', [atHome, elsewhere]],
])('no move is offered if %s', async (_who, serverAddress, communities) => {
  startHome({ serverAddress, communities })
  // Waits until the home screen is drawn, as the strip is missing before that in any case.
  await expect.element(page.getByRole('treeitem', { name: 'general' })).toBeVisible()
  await expect.element(key('home-offer')).not.toBeInTheDocument()
})
