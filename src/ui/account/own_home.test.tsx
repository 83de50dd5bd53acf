import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { garden, homeProps, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import { CoreError } from '../../core_bridge/native_core'

const here = 'http://127.0.0.1:20000'
const there = 'https://chat.example.org'
const atHome = { ...garden, communityId: 'diary', name: 'Diary', serverAddress: here }
const elsewhere = { ...garden, serverAddress: there }

test('who lives on their own computer is offered the node of a community elsewhere, and moves with one press', async () => {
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
  fake.post('eventStream', 'profile')
  await expect.element(key('home-offer')).not.toBeInTheDocument()
  expect(fake.asked('moveAccount')).toEqual([{ serverAddress: there }, { serverAddress: there }])
})

test('who wants to stay isn’t asked again', async () => {
  const far = { ...elsewhere, communityId: 'far', serverAddress: 'https://far.example' }
  const { settings } = startHome({ serverAddress: here, communities: [elsewhere, far] })
  await key('home-offer-no').click()
  await expect.element(key('home-offer')).not.toBeInTheDocument()
  expect([...settings.values()].join()).toContain(there)
})

test.each([
  ['alone', here, [atHome]],
  ['within reach', 'https://home.example', [atHome, elsewhere]],
])('nothing is offered to somebody who is %s', async (_who, serverAddress, communities) => {
  startHome({ serverAddress, communities })
  await expect.element(page.getByRole('treeitem', { name: 'general' })).toBeVisible()
  await expect.element(key('home-offer')).not.toBeInTheDocument()
})
