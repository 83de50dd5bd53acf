import { expect, test } from 'vitest'
import { noisyPng } from './noisy_png'
import { TestPeople, type WindowPerson } from './people'

const people = await TestPeople.start()

/** Adds a text and a banner to a person's profile. */
const fillProfile = async (person: WindowPerson, about: string) => {
  await person.key('my-status').click()
  await person.key('profile').click()
  await person.field('profile-about').fill(about)
  await person.chooseFile(() => person.key('profile-picture-choose').click(), 'banner.png', noisyPng(600, 200))
  await person.key('profile-banner').locator('img').waitFor()
  await person.key('profile-save').click()
  await person.page.getByText('Profile saved.').waitFor()
}

test('from a profile card, people become friends and write to each other; then one ends the friendship', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open({ width: 390, height: 800 })])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))
  await fillProfile(ada, 'I grow beans')
  await ada.key('composer').fill('Who has pumpkins?')
  await ada.page.keyboard.press('Enter')

  await bob.key('message-author').click()
  await bob.key('profile-card').getByText('I grow beans').waitFor()
  await bob.key('profile-card').locator('img').waitFor()
  await bob.key('friend-add').click()
  await bob.key('friend-cancel').waitFor()

  await ada.page.getByText('Bob wants to be your friend').click()
  await ada.key('friend-accept').click()
  await bob.key('friend-remove').waitFor()
  await bob.key('profile-message').click()
  await bob.page.getByRole('heading', { name: 'Ada' }).waitFor()
  await bob.key('composer').fill('I have too many')
  await bob.key('composer-send').click()

  await ada.key('friends-online').click()
  await ada.key('friend-message').click()
  await ada.page.getByText('I have too many').first().waitFor()
  await ada.key('friends-entry').click()
  await ada.key('friend-more').click()
  await ada.key('remove').click()
  await ada.page.getByText('No friends yet.').waitFor()
  await bob.key('fold-channels').click()
  await bob.key('friends-entry').click()
  await bob.page.getByText('No friends yet.').waitFor()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
