/*
 * Runs the strip inside a started home screen with a fake core. The `devices` answer hands out one
 * mutable array, and a posted `profile` event makes the strip compare it with the stored ids. The
 * steps build on each other: the first check stores what is there without a notice, and later ones
 * look for ids that aren't stored.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import { DeviceView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { AddDeviceState } from './add_device_state'

const device = (name: string, isThisDevice = false) => make(DeviceView, { id: name, name, isThisDevice })

test('a device that was added elsewhere is announced until the person has seen it; one added here isn’t', async () => {
  const devices = [device('Linux', true), device('Phone')]
  const { fake, settings } = startHome({ answers: { devices: () => devices } })
  const known = () => [...settings.values()].join()
  await expect.poll(known).toContain('Phone')
  const strip = key('new-device')
  expect(strip.query()).toBeNull()

  // One approval covers one device: the check that finds Laptop sets this time back to 0, so
  // Windows is announced although it follows within the minute.
  AddDeviceState.approvedAt = Date.now()
  devices.push(device('Laptop'))
  fake.post('eventStream', 'profile')
  // Laptop has to be stored before Windows is pushed. If one check found both, neither would count
  // as approved here.
  await expect.poll(known).toContain('Laptop')
  devices.push(device('Windows'))
  fake.post('eventStream', 'profile')
  await expect.element(strip).toHaveTextContent('New device on your account: Windows.')
  await key('new-device-look').click()
  await expect.element(page.getByText('Windows')).toBeVisible()
  expect(known()).toContain('Windows')
  await expect.element(strip).not.toBeInTheDocument()
})
