/*
 * Follows one account on two devices to its end, first by removing one device and then by deleting
 * the whole account. Both tests begin with the same helper, which creates the account on the first
 * device and brings it to the second with the recovery words. Each test uses its own names, as
 * they share one group of people.
 */
import { expect, test } from 'vitest'
import { TestPeople } from './people'

const people = await TestPeople.start()

const withTwoDevices = async (name: string) => {
  const [first, laptop] = [people.person(name), people.person(`${name}’s laptop`)]
  await Promise.all([first.open(), laptop.open({ width: 420, height: 860, theme: 'light' })])
  const words = await first.createAccount()
  await laptop.key('onboarding-switch').click()
  await laptop.page.getByRole('button', { name: '12 recovery words' }).click()
  await laptop.field('recovery-words').fill(words.join(' '))
  await laptop.key('onboarding-go').click()
  await laptop.key('home').waitFor()
  // Returned as a fixed pair, so that both entries keep their type when a test takes them apart.
  return [first, laptop] as const
}

test('a device that came with the recovery words is announced; once removed it can be erased for a new account', async () => {
  const [ben, laptop] = await withTwoDevices('Ben')
  await ben.key('new-device-look').click()
  await ben.key('device-remove').click()
  await ben.page.getByRole('dialog').getByRole('button', { name: 'Remove' }).last().click()
  // Nothing was clicked on the laptop before this: the button appears once the removal has reached
  // it.
  await laptop.key('removed-erase').click()
  await laptop.page.getByRole('dialog').getByRole('button', { name: 'Erase' }).click()
  await laptop.createAccount()
  expect([ben.faults, laptop.faults]).toEqual([[], []])
})

test('after an account was deleted, all its devices show the first screen', async () => {
  const [ada, laptop] = await withTwoDevices('Ada')
  await ada.key('open-settings').click()
  await ada.key('settings-account').click()
  await ada.key('delete-account').click()
  for (const name of ['pin-secret', 'pin-repeated']) await ada.field(name).fill('0417')
  await ada.key('pin-go').click()
  await ada.field('delete-account-word').fill('delete')
  // The word in small letters isn't enough. Below, capitals with spaces around them are accepted.
  expect(await ada.key('delete-account-confirm').isDisabled()).toBe(true)
  await ada.field('delete-account-word').fill(' DELETE ')
  await ada.key('delete-account-confirm').click()
  // The deletion was confirmed on one device, yet the other has to show the message too.
  for (const person of [ada, laptop])
    await person.page.getByRole('status').getByText('Your account was deleted.').waitFor()
  await ada.createAccount()
  expect(ada.faults).toEqual([])
})
