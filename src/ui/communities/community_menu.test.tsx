/*
 * Drives the menu of a community on a home screen backed by a fake core, then checks what was
 * asked of that core. One test covers leaving, as an owner and as an ordinary member, and the
 * other covers moving an owned community to another node.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { garden, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'

test('an owner is told how to leave; others leave after a confirmation', async () => {
  // Only this community is owned. The request list checked at the end names just garden, which
  // shows that asking to leave Chess sent nothing.
  const chess = { ...garden, communityId: 'chess', name: 'Chess', isOwner: true }
  const { fake } = startHome({ communities: [garden, chess], answers: { leaveCommunity: undefined } })
  await page.getByRole('button', { name: 'Chess' }).click({ button: 'right' })
  await key('menu-leave-community').click()
  await expect.element(page.getByText('You own Chess')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await key('community-menu').click()
  await key('menu-leave-community').click()
  await key('confirm-yes').click()
  await expect.element(page.getByText('You left Gardeners.')).toBeVisible()
  expect(fake.asked('leaveCommunity')).toEqual([{ communityId: 'garden' }])
})

test('an owner moves the community to another node', async () => {
  const nodeLatencies = [{ address: 'https://near.example', latencyMs: 12 }]
  const owned = { ...garden, isOwner: true, serverAddress: 'https://home.velwyn.example' }
  const { fake } = startHome({ communities: [owned], answers: { nodeLatencies, moveCommunity: undefined } })
  await key('community-menu').click()
  await key('move').click()
  // The choice is labelled by host alone, while the request carries the full address with its
  // scheme.
  await page.getByLabelText('near.example').click()
  await key('community-move').click()
  await expect.element(page.getByText('Gardeners moved to near.example.')).toBeVisible()
  expect(fake.asked('moveCommunity')).toEqual([{ communityId: 'garden', serverAddress: 'https://near.example' }])
})
