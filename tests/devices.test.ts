/*
 * Links a second device to an account by a code, then removes it and brings it back with the
 * recovery words. Both windows take turns: the code comes from Ada's window, is typed on the
 * laptop, and has to be approved by Ada. A message written before the linking shows at both ends
 * of the test that the history has arrived.
 */
import { expect, test } from 'vitest'
import { TestPeople, type WindowPerson } from './people'

const people = await TestPeople.start()

const openDevices = async (person: WindowPerson) => {
  await person.key('open-settings').click()
  await person.key('settings-devices').click()
}

test('a second device has the first one’s conversations; once removed, only the words bring it back', async () => {
  const ada = people.person('Ada')
  const laptop = people.person('Ada’s laptop')
  await Promise.all([ada.open(), laptop.open({ width: 420, height: 860, theme: 'light' })])
  const words = await ada.createAccount()
  await ada.createCommunity('Engine')
  await ada.key('composer').click()
  await ada.page.keyboard.type('Written before')
  await ada.page.keyboard.press('Enter')
  await ada.message('Written before').waitFor()

  await openDevices(ada)
  await ada.key('add-device').click()
  await ada.field('pin-secret').fill('0417')
  await ada.field('pin-repeated').fill('0417')
  await ada.key('pin-go').click()
  const code = (await ada.key('link-code').textContent()) ?? ''
  await laptop.key('onboarding-switch').click()
  await laptop.key('with-code').click()
  await laptop.field('link-code').fill(code)
  await laptop.key('onboarding-go').click()
  // The approval can only follow the laptop's request, so it comes after the code was entered
  // there.
  await ada.key('link-approve').click()
  await laptop.key('home').waitFor()
  // The dialog stays open until the history is sent, so that closing it can't cut the transfer
  // short.
  await ada.key('history-progress').getByText('Message history sent').waitFor()
  await ada.key('dialog-cancel').click()
  await laptop.message('Written before').waitFor()
  await laptop.key('history-dismiss').click()

  await ada.key('device-remove').click()
  await ada.key('confirm-yes').click()
  await laptop.key('removed-add-back').waitFor()
  await expect.poll(() => ada.key('device-remove').count()).toBe(0)
  // The restart shows that the laptop still asks for the words when it is opened again after its
  // removal.
  await laptop.close()
  await laptop.open()
  await laptop.field('recovery-words').fill(words.join(' '))
  await laptop.key('removed-add-back').click()
  await laptop.message('Written before').waitFor()
  expect([...ada.faults, ...laptop.faults]).toEqual([])
})
