import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showMoveDialog } from './move_dialog'

test('a community moves only to a node that answers and is another one', async () => {
  connectFakeCore({
    nodeLatencies: [
      { address: 'https://here.example', latencyMs: 3 },
      { address: 'https://near.example', latencyMs: 12 },
      { address: 'https://gone.example' },
    ],
  })
  draw(<main />)
  const moved = showMoveDialog('Books', 'https://here.example//')
  await expect.element(page.getByLabelText('here.example')).toBeDisabled()
  await expect.element(page.getByLabelText('gone.example')).toBeDisabled()
  await expect.element(key('community-move')).toBeDisabled()
  await page.getByLabelText('near.example').click()
  await key('community-move').click()
  expect(await moved).toBe('https://near.example')
})

test('a node that nobody here knows is named by its address', async () => {
  connectFakeCore({ nodeLatencies: [], checkNode: ({ serverAddress }) => `https://${serverAddress}` })
  draw(<main />)
  const moved = showMoveDialog('Books', 'https://here.example')
  await key('move-address').getByRole('textbox').fill('far.example')
  await key('community-move').click()
  expect(await moved).toBe('https://far.example')
})
