import { afterAll, beforeAll, expect, test } from 'vitest'
import type * as core from '../src/core_bridge/core'
import { People, type Person } from './people'

declare const velwyn: { readonly core: typeof core }

let people: People
let ada: Person
let bob: Person
let channelId: string

beforeAll(async () => {
  people = await People.gather()
  const looking = { VELWYN_LOG: 'calls' }
  ada = people.person('Ada', looking)
  bob = people.person('Bob', looking)
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Evening'))
  channelId = await ada.page.evaluate(async () => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const communityId = communities[0]?.communityId ?? ''
    return velwyn.core.createVoiceChannel({ communityId, name: 'Parlour', isPrivate: false, roleIds: [] })
  })
})

afterAll(() => people.leave())

/** Starts a game in the voice channel, as Ada. */
const start = async (game: string) => {
  await ada.key(`channel-${channelId}`).click()
  await ada.key('join-voice').click()
  await ada.key('call-more').click()
  await choose(game)
}

const choose = async (game: string) => {
  await ada.key('games-button').click()
  await ada.field('picker-search').fill(game)
  await ada.page.keyboard.press('Enter')
  await ada.key('picker-start').click()
  await ada.key('table-header').waitFor()
}

test('Bob sits down at the table that Ada started, and they play chess', async () => {
  await start('chess')
  await bob.page.locator('[data-key^="table-join-"]').click()
  await bob.key('board-panel').waitFor()
  await ada.key('sq-e2').click()
  await ada.key('sq-e4').click()
  await bob.key('sq-e7').click()
  await bob.key('sq-e5').click()
  await expect.poll(() => ada.key('board-panel').textContent()).toContain('e5')
  expect([...ada.faults, ...bob.faults]).toEqual([])
})

test('a poker hand waits for its starter, whose page is opened again', async () => {
  await ada.key('table-header').getByText('Leave table').click()
  await ada.key('call-more').click()
  await choose('hold')
  await bob.page.locator('[data-key^="table-join-"]').click()
  const hand = () => bob.page.locator('[data-key^="my-card-"]').allTextContents()
  await bob.key('my-card-1').waitFor()
  const dealt = await hand()
  await ada.page.reload()
  await ada.page.locator('[data-key^="table-open-"]').click()
  await ada.page.getByRole('button', { name: /^Call/ }).click()
  await expect.poll(() => bob.key('poker-turn').textContent()).toContain('Your turn')
  expect(await hand()).toEqual(dealt)
})
