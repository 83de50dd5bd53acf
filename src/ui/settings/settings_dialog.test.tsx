/*
 * Tests the settings dialog in a browser against a fake core: which page opens, where Escape
 * leads, how limits are sent and what a failed save shows. A default fake core is connected before
 * each test; tests that need other answers connect their own before calling open(). `closed` turns
 * true when the promise of showSettings() resolves, which tells closing the dialog from returning
 * to its list.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { layout } from '../../toolkit/layout'
import { showSettings } from './settings_dialog'

/**
 * 750 isn't among the usual picture limits, so it appears as a choice just because the present
 * limit is added. The GIF limit of 100 is a usual one.
 */
const storage = {
  messageBytes: 3000,
  pictureBytes: 0,
  fileBytes: 0,
  gifBytes: 0,
  avatarBytes: 0,
  pictureLimitMib: 750,
  gifLimitMib: 100,
}

let closed: boolean

/**
 * The promise isn't awaited here, because it resolves when the settings close.
 */
const open = (section?: string) => {
  closed = false
  draw(<main />)
  showSettings({ section, profileActions: () => [], onAccountDeleted: () => {} }).then(() => {
    closed = true
  })
}

beforeEach(() => {
  connectFakeCore({ storage, setCacheLimits: undefined, appVersion: '1.2' })
})

test('a wide window shows the list next to a page: the first one if the name is unknown', async () => {
  open('nonsense')
  await expect.element(key('settings-page-account')).toBeVisible()
  await key('settings-about').click()
  await expect.element(page.getByText('Velwyn 1.2')).toBeVisible()
  await expect.element(key('settings-about')).toHaveAttribute('aria-current', 'page')
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => closed).toBe(true)
})

test('in a narrow window Escape and the back button lead from a page to the list; Escape there closes the settings', async () => {
  // Set before opening, because the dialog's state reads the layout when it is created. A known
  // section opens its page even in a narrow window.
  layout.width = 390
  open('storage')
  await key('settings-back').click()
  await expect.element(key('settings-storage')).toBeVisible()
  await key('appearance-settings').click()
  await expect.element(key('settings-page-appearance')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(key('settings-storage')).toBeVisible()
  // The dialog's key handler must have stopped the first Escape, or the settings would be closed
  // by now.
  expect(closed).toBe(false)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => closed).toBe(true)
})

test('changing one limit keeps the other; the present limit is always among the choices', async () => {
  const fake = connectFakeCore({ storage, setCacheLimits: undefined })
  open('storage')
  const pictures = page.getByRole('group', { name: 'Keep at most, Pictures in messages' })
  await expect.element(pictures.getByRole('button', { name: '750 MB' })).toHaveAttribute('aria-pressed', 'true')
  await page.getByRole('group', { name: 'Keep at most, GIFs' }).getByRole('button', { name: '250 MB' }).click()
  // Both limits are sent together: the chosen 250 and the unchanged 750.
  await expect.poll(() => fake.asked('setCacheLimits')).toEqual([{ pictureLimitMib: 750, gifLimitMib: 250 }])
})

test('a setting that can’t be stored says so, and link previews stay as they are', async () => {
  const full = "This device's disk is full. Make some room so that Velwyn can store what is new."
  connectFakeCore({ getSetting: '', setSetting: () => Promise.reject(new CoreError(full)) })
  open('chat')
  const previews = key('link-previews').getByRole('switch')
  await previews.click()
  await expect.element(page.getByText(full)).toBeVisible()
  await expect.element(previews).toBeChecked()
})
