/*
 * Drives the storage dialog in a browser against a fake core that can answer, refuse or fail. The
 * tests follow an edit from the controls to the request, through a refusal and a second attempt,
 * and check where the focus is after a failed save. The last one covers people who can only read
 * the settings and a load that fails.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showStorageDialog } from './storage_dialog'

const community = { communityId: 'c', name: 'Gardeners' }
/**
 * 95 of 100 bytes gives the 95 percent checked below. 45 isn't among the usual numbers of days, so
 * it shows that the present value is added to the choices in its place.
 */
const storage = { usedBytes: 95, limitBytes: 100, oldestFirst: false, keepDays: 45, canEdit: true }

test('changed settings are saved; if that is refused they stay in the dialog', async () => {
  // Read at each request, so the same fake refuses the first save and accepts the second.
  let allowed = false
  const fake = connectFakeCore({
    communityStorage: storage,
    setCommunityStorage: () => {
      if (!allowed) throw new CoreError("Only its owner can change the community's storage settings.")
    },
  })
  draw(null)
  const saved = showStorageDialog(community)
  await expect.element(page.getByText('95 B of 100 B used')).toBeVisible()
  await expect.element(page.getByRole('progressbar', { name: 'Storage used: 95 percent' })).toBeVisible()
  const save = key('storage-save')
  const makeRoom = page.getByRole('switch')
  await makeRoom.click()
  await expect.element(save).toBeEnabled()
  // Back at the stored value there is nothing to save, although the switch was touched.
  await makeRoom.click()
  await expect.element(save).toBeDisabled()
  await page.getByRole('combobox').click()
  const choices = page.getByRole('option').elements()
  expect(choices.map(({ textContent }) => textContent)).toEqual([
    'Never',
    '30 days',
    '45 days',
    '90 days',
    '180 days',
    '365 days',
  ])
  await page.getByRole('option', { name: '90 days' }).click()
  await save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Only its owner')
  allowed = true
  await save.click()
  expect(await saved).toBe(true)
  // Index 1 is the second attempt; the refused one is at 0. Both come from the same edit, as the
  // 90 days outlast the refusal.
  expect(fake.asked('setCommunityStorage')[1]).toEqual({ communityId: 'c', oldestFirst: false, keepDays: 90 })
})

test('saved with Enter, the switch keeps the focus', async () => {
  // Settled by hand, so that the request stays open until the test rejects it.
  const save = Promise.withResolvers<undefined>()
  const fake = connectFakeCore({ communityStorage: storage, setCommunityStorage: () => save.promise })
  draw(null)
  showStorageDialog(community)
  await page.getByRole('switch').click()
  await userEvent.keyboard('{Enter}')
  // Makes sure the save is under way before it is rejected.
  await expect.poll(() => fake.asked('setCommunityStorage').length).toBe(1)
  save.reject(new CoreError("Only its owner can change the community's storage settings."))
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(page.getByRole('switch')).toHaveFocus()
})

test('people who may not change the settings can read them; a failed request ends the waiting', async () => {
  connectFakeCore({ communityStorage: { ...storage, canEdit: false } })
  draw(null)
  showStorageDialog(community)
  await expect.element(page.getByRole('switch')).toBeDisabled()
  await expect.element(key('storage-save')).not.toBeInTheDocument()

  connectFakeCore({
    communityStorage: () => {
      throw new CoreError('the connection is gone')
    },
  })
  showStorageDialog({ ...community, name: 'Others' })
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The alert alone wouldn't show that the spinner is gone.
  expect(document.querySelector('.MuiCircularProgress-root')).toBeNull()
})
