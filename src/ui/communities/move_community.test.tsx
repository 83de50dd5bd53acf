/*
 * Runs moves through `showMoveCommunity` against a fake core. The tests cover which nodes can be
 * chosen, an address typed by hand and tried again after a failure, and a move that goes on after
 * its dialog was closed.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { garden } from '../../../tests/home'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showMoveCommunity } from './move_community'

const community = { ...garden, serverAddress: 'https://here.example//' }

test('only other nodes that answer and that everybody can reach can be chosen for a move', async () => {
  // The second node is the only possible choice: the first is the present one, the third has no
  // latency, and the fourth has a loopback address, which only this computer can reach.
  const fake = connectFakeCore({
    nodeLatencies: [
      { address: 'https://here.example', latencyMs: 3 },
      { address: 'https://near.example', latencyMs: 12 },
      { address: 'https://gone.example' },
      { address: 'http://127.0.0.1:8700', latencyMs: 1 },
    ],
    moveCommunity: undefined,
  })
  draw(<main />)
  const moved = showMoveCommunity(community)
  await expect.element(page.getByLabelText('here.example')).toBeDisabled()
  await expect.element(page.getByLabelText('gone.example')).toBeDisabled()
  await expect.element(page.getByLabelText('127.0.0.1')).not.toBeInTheDocument()
  // Nothing is chosen yet.
  await expect.element(key('community-move')).toBeDisabled()
  await page.getByLabelText('near.example').click()
  await key('community-move').click()
  expect(await moved).toBe(true)
  expect(fake.asked('moveCommunity')).toEqual([{ communityId: 'garden', serverAddress: 'https://near.example' }])
})

test('an unknown node can be typed, and its address stays in the field if the move fails', async () => {
  // Fails once; further calls return undefined, which counts as success.
  const moveCommunity = vi.fn().mockRejectedValueOnce(new CoreError('roster kept changing; gave up'))
  const checkNode = ({ serverAddress }: { readonly serverAddress: string }) => `https://${serverAddress}`
  connectFakeCore({ nodeLatencies: [], checkNode, moveCommunity })
  draw(<main />)
  const moved = showMoveCommunity(community)
  await field('move-address').fill('far.example')
  await key('community-move').click()
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('Could not move: ')
  await expect.element(field('move-address')).toHaveValue('far.example')
  await key('community-move').click()
  expect(await moved).toBe(true)
})

test('the dialog can be closed during a move, but not the page; if the move then fails, a notice says why', async () => {
  // Left open until the test rejects it, which keeps the move under way.
  const move = Promise.withResolvers<undefined>()
  const nodeLatencies = [{ address: 'https://near.example', latencyMs: 12 }]
  connectFakeCore({ nodeLatencies, moveCommunity: () => move.promise })
  draw(<main />)
  showMoveCommunity(community)
  await page.getByLabelText('near.example').click()
  await key('community-move').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Moving Gardeners to near.example…')
  // the button keeps the focus, for people who use the keyboard
  await expect.element(key('community-move')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // `dispatchEvent` returns false when a listener has called `preventDefault`, as the page does to
  // make the browser ask before closing.
  const closes = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(closes()).toBe(false)
  move.reject(new CoreError('roster kept changing; gave up'))
  await expect.element(page.getByText('Could not move: ')).toBeVisible()
  // The listener has to be gone after a failure too.
  expect(closes()).toBe(true)
})
