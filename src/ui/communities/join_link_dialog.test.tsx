/*
 * Drives the join dialog against a fake core that refuses once and then accepts.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showJoinLinkDialog } from './join_link_dialog'

test('joining says why it failed and can be tried again', async () => {
  const joinLink = vi.fn().mockRejectedValueOnce(new CoreError('the invite has expired')).mockResolvedValueOnce('books')
  // Passes on just the address, so the check at the end can compare one string.
  connectFakeCore({ joinLink: ({ joinAddress }) => joinLink(joinAddress) })
  draw(<main />)
  const joined = showJoinLinkDialog()
  // The spaces around the link must not reach the core.
  await field('join-address').fill(' https://home.example/join#1 ')
  await userEvent.keyboard('{Enter}')
  // The core's message starts with a small letter; the dialog shows it with a capital.
  await expect.element(page.getByRole('alert')).toHaveTextContent('The invite has expired')
  await key('join-link').click()
  expect(await joined).toBe('books')
  expect(joinLink).toHaveBeenCalledWith('https://home.example/join#1')
})
