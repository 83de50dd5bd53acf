/*
 * Goes through the dialog for a new channel in a real browser page, with a fake core in place of
 * the real one. The longer test changes its mind several times before creating the channel, so
 * that the final result shows which choices count and which are dropped.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { RoleView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showCreateChannelDialog } from './create_channel_dialog'

/**
 * Roles are numbered from 1, so `Readers` is role 2. Without `ownRoleIds` the person counts as the
 * owner.
 */
const books = {
  communityId: 'books',
  communityName: 'Books',
  serverAddress: 'https://north.velwyn.example',
  categories: [{ categoryId: 4, name: 'Reading' }],
  roles: ['Hosts', 'Readers'].map((name, i) => make(RoleView, { roleId: i + 1, name })),
  ownRoleIds: undefined,
}

test('on phones the close button stays visible after a choice further down', async () => {
  await page.viewport(360, 640)
  draw(<main />)
  showCreateChannelDialog(books)
  await key('channel-open').click()
  await expect.element(key('dialog-close')).toBeInViewport()
})

test('a channel can only be created after choosing who can read it', async () => {
  // The first request fails and the second succeeds, so the dialog has to stay open with its input
  // intact.
  const create = vi.fn().mockRejectedValueOnce(new CoreError('the connection is gone')).mockResolvedValueOnce('c7')
  connectFakeCore({ createChannel: (channel) => create(channel) })
  draw(<main />)
  // Not awaited here: the promise resolves only once the channel exists, and the steps below have
  // to come first.
  const created = showCreateChannelDialog(books)
  await field('channel-name').fill(' novels ')
  await expect.element(key('channel-create')).toBeDisabled()
  await key('channel-open').click()
  await expect.element(key('channel-create')).toHaveTextContent('Create open channel')
  // Open was chosen just before, yet a private channel is announced as encrypted.
  await key('channel-private').click()
  await expect.element(key('channel-create')).toHaveTextContent('Create encrypted channel')
  await expect.element(key('channel-open').getByRole('radio')).toBeDisabled()
  // This role is chosen while the channel is private. It must be missing from the result after the
  // change to public.
  await key('channel-role-2').click()
  await key('channel-public').click()
  await key('channel-kind-announcement').click()
  await key('channel-category').getByRole('combobox').click()
  await page.getByRole('option', { name: 'Reading' }).click()
  await key('channel-create').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await key('channel-create').click()
  // The name has lost its spaces, and the earlier choice of an open channel counts again.
  expect(await created).toEqual({
    channelId: 'c7',
    name: 'novels',
    encrypted: false,
    isPrivate: false,
    roleIds: [],
    categoryId: 4,
    isVoice: false,
    kind: 'announcement',
  })
})
