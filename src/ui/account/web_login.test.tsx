import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showCodeToCamera } from '../../../tests/qr_code_camera'
import { draw, field, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { setStartData } from '../../platform/start_data'
import { showWebLoginConfirm } from './web_login_confirm'
import { showWebLoginDialog } from './web_login_dialog'

const site = 'https://site.example'
const link = { site, base: '/feedback', code: 'abcd1234' }

beforeEach(() => {
  setStartData({ environment: { VELWYN_WEB_LOGIN_SITE: site } })
  draw(<main />)
})

test('a link only signs in after a click on the button, and only to the known site', async () => {
  const fake = connectFakeCore({ accountInfo: make(core.AccountView, { id: 'ada' }), webLoginApprove: undefined })
  for (const foreign of [
    { ...link, site: `${site}.evil.example` },
    { ...link, base: '' },
  ]) {
    showWebLoginConfirm(foreign)
    await expect.element(page.getByText("isn't for one of Velwyn's websites")).toBeVisible()
    await expect.element(key('web-login-approve')).not.toBeInTheDocument()
    await key('dialog-cancel').click()
  }
  showWebLoginConfirm(link)
  await expect.element(page.getByText('https://site.example/feedback as ada?')).toBeVisible()
  await expect.element(page.getByText('ABCD-1234')).toBeVisible()
  // keys of a message that the person was typing when the link came
  await userEvent.keyboard('{Enter} ')
  expect(fake.asked('webLoginApprove')).toEqual([])
  await key('web-login-approve').click()
  await expect.element(page.getByText('Signed in.')).toBeVisible()
  expect(fake.asked('webLoginApprove')).toEqual([{ siteAddress: site, basePath: '/feedback', signInCode: 'abcd1234' }])
})

test('a refused code can be corrected; a scanned one needs a confirmation', async () => {
  const fake = connectFakeCore({
    accountInfo: make(core.AccountView, { id: 'ada' }),
    webLoginApprove: () => {
      throw new CoreError("That code doesn't exist or has expired.")
    },
  })
  showWebLoginDialog()
  await field('web-login-code').fill('abcd')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('expired')
  const hideCode = showCodeToCamera(`velwyn://web-login?${new URLSearchParams(link)}`)
  await key('web-login-scan').click()
  await expect.element(page.getByText('ABCD-1234')).toBeVisible()
  await expect.element(key('web-login-code')).not.toBeInTheDocument()
  hideCode()
  expect(fake.asked('webLoginApprove')).toHaveLength(1)
})
