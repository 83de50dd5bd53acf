/*
 * Drives the dialog that adds a device, and the scanner for its code, in a browser against a fake
 * core. `openDialog` sets up the answers before it opens the dialog, because the dialog asks the
 * core for a code as soon as it is shown. The tests then click by `data-key` and read `fake.asked`
 * to see which calls were made and with what arguments.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showCodeToCamera } from '../../../tests/qr_code_camera'
import { draw, key } from '../../../tests/views'
import { AccountView } from '../../core_bridge/core'
import { type Answers, connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showAddDeviceDialog } from './add_device_dialog'
import { scanLinkCode } from './scan_link_code'

const home = 'https://home.velwyn.example'
const offer = { available: true, messageCount: 12, messageBytes: 3000, fileBytes: 5000 }
const sent = { direction: 'send', state: 'done', done: 12, total: 12, deviceName: '', error: '' } as const

/**
 * With `waitLink: true` the other device seems to have used the code at once, so the dialog goes
 * straight on to the question. `answers` is spread last and replaces single defaults.
 */
const openDialog = (answers: Answers = {}) => {
  const fake = connectFakeCore({
    startLink: { code: 'R3VD-8NWC-J6LZ', qr: 'velwyn://link' },
    waitLink: true,
    cancelLink: undefined,
    accountInfo: make(AccountView, { serverAddress: home }),
    historyOffer: offer,
    historyProgress: sent,
    approveDevice: undefined,
    ...answers,
  })
  draw(<main />)
  showAddDeviceDialog()
  return fake
}

test('without the message history no pictures are sent either', async () => {
  const fake = openDialog()
  // The order matters: pictures are ticked while history is still on. Unticking history leaves
  // `sendFiles` true in the state, yet the box and the request must both say no.
  await key('send-pictures').click()
  await key('send-history').click()
  await expect.element(key('send-pictures').getByRole('checkbox')).not.toBeChecked()
  await key('link-approve').click()
  await expect.element(page.getByText('The new device is setting itself up')).toBeVisible()
  expect(fake.asked('approveDevice')).toMatchObject([{ withHistory: false, withFiles: false }])
  await key('dialog-cancel').click()
  expect(fake.asked('cancelLink')).toEqual([])
})

test('after a failure the dialog gets a new code; closing it cancels the link', async () => {
  const fake = openDialog({
    waitLink: () => {
      throw new CoreError('another device is using this code; start again with a new code')
    },
  })
  await key('link-again').click()
  await expect.poll(() => fake.asked('startLink')).toHaveLength(2)
  // The dialog is opened with `stays`, so it must still be there for the click that follows
  // Escape.
  await userEvent.keyboard('{Escape}')
  await key('dialog-cancel').click()
  await expect.poll(() => fake.asked('cancelLink')).toHaveLength(1)
})

test('the scanner accepts the code of another device and rejects other codes', async () => {
  connectFakeCore({
    parseWords: ({ scannedText }) => {
      if (!scannedText.startsWith('velwyn://link')) throw new CoreError('not a Velwyn link code')
      return [home, 'R3VD-8NWC-J6LZ']
    },
  })
  draw(<main />)
  const hideCode = showCodeToCamera('https://example.org')
  const first = scanLinkCode()
  await expect.element(page.getByText("That isn't a Velwyn code.")).toBeVisible()
  // A wrong code leaves the scanner open, so the first scan ends only here, with undefined.
  await key('scan-back').click()
  expect(await first).toBeUndefined()
  hideCode()

  const hideLinkCode = showCodeToCamera('velwyn://link?node=x&code=y')
  expect(await scanLinkCode()).toEqual({ server: home, code: 'R3VD-8NWC-J6LZ' })
  hideLinkCode()
})
