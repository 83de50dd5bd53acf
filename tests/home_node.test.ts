import { afterAll, beforeAll, expect, test } from 'vitest'
import { People } from './people'

let people: People

beforeAll(async () => {
  people = await People.gather()
})

afterAll(() => people.leave())

test('a home node that is killed comes back, and what was written meanwhile arrives', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))

  people.stopNode('SIGKILL')
  await ada.key('composer').fill('Is anybody there?')
  await ada.page.keyboard.press('Enter')
  await bob.page.getByRole('log').getByText('Is anybody there?').waitFor()
  expect([...ada.faults, ...bob.faults].filter((fault) => !fault.includes('WebSocket'))).toEqual([])
})
