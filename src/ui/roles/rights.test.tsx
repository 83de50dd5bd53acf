/*
 * Drives the roles dialog and the channel settings in a real browser page against a fake core, and
 * checks what is sent when saving. Each test hands `connectFakeCore` the answers to the calls it
 * expects, draws an empty page and opens a dialog on it. It then clicks through elements found by
 * their keys and reads the recorded requests with `asked`. Both tests compare whole requests, so
 * an extra, missing or reordered save fails them.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'
import { showChannelSettings } from '../channels/channel_settings'
import { showRolesDialog } from './roles_dialog'

/**
 * Builds a full permissions view from the few that matter to a test.
 */
const perms = (allowed: Partial<core.PermsView>) => make(core.PermsView, allowed)

test('people can only give permissions that they have; saving keeps what others have changed in the role', async () => {
  const role = make(core.RoleView, { roleId: 3, name: 'Helpers', editable: true, perms: perms({ send: true }) })
  const moderation = make(core.ModerationView, {
    perms: perms({ manageRoles: true, kick: true, manageBots: true }),
    roles: [role],
  })
  // The fake core reads this variable at each call, so replacing it later acts like a change by
  // somebody else.
  let current = moderation
  const fake = connectFakeCore({ moderation: () => current, saveRole: 3 })
  draw(null)
  showRolesDialog({ communityId: 'c', name: 'Gardeners' })
  await key('role-edit').click()
  // `ban` is disabled because the person lacks it, `manageBots` although they have it, because
  // they aren't the owner.
  for (const lacking of ['ban', 'manageBots'])
    await expect.element(key(`permission-${lacking}`)).toHaveClass(/disabled/)
  await key('permission-kick').click()
  // switched off and on again, it counts as changed: it is saved although somebody else takes it away below
  await key('permission-send').click()
  await key('permission-send').click()
  // The editor still holds "Helpers" with `send`. Name and colour weren't touched, so the new ones
  // must survive, while `kick` and `send` are laid over the new `invite`.
  current = { ...moderation, roles: [{ ...role, name: 'Guides', color: 0xff6b6b, perms: perms({ invite: true }) }] }
  await key('role-save').click()
  await expect.element(page.getByText('Guides')).toBeVisible()
  expect(fake.asked('saveRole')).toEqual([
    {
      communityId: 'c',
      roleId: 3,
      name: 'Guides',
      color: 0xff6b6b,
      perms: perms({ invite: true, kick: true, send: true }),
    },
  ])
})

test('changes for several roles are kept while switching between them, and saved together', async () => {
  const overwrite = (targetId: string, name: string, fields: Partial<core.OverwriteView>) =>
    make(core.OverwriteView, { kind: 'role', targetId, name, editable: true, ...fields })
  // The mask 3 is 1 + 2, so both permissions can be edited.
  const fake = connectFakeCore({
    maxTopic: 1024,
    channelPerms: [
      { name: 'view', bit: 1 },
      { name: 'send', bit: 2 },
    ],
    channelOverwrites: make(core.ChannelOverwritesView, {
      overwrites: [overwrite('1', 'Helpers', { deny: 2 }), overwrite('2', 'Guests', { allow: 1 })],
      otherRoles: [overwrite('0', 'everyone', { reliedOn: 1 })],
      editableMask: 3,
    }),
    memberNames: [],
    setChannelOverwrite: undefined,
  })
  draw(null)
  showChannelSettings('c', make(core.ChannelView, { channelId: 'general', name: 'general' }))
  await key('settings-permissions').click()
  const choice = (permission: string, name: string) =>
    key(`permission-${permission}`).getByRole('radio', { name, exact: true })
  const choose = (permission: string, name: string) =>
    key(`permission-${permission}`).getByText(name, { exact: true }).click()
  await choose('view', 'Allow')
  // "Helpers" was shown first, so the choice above belongs to target 1.
  await key('target-role:2').click()
  await choose('view', 'Inherit')
  await key('target-role:1').click()
  await expect.element(choice('view', 'Allow')).toBeChecked()
  await key('permissions-add').getByRole('combobox').click()
  await page.getByRole('option', { name: 'everyone' }).click()
  // `reliedOn` is 1, the bit of `view`, so only that one can't be denied.
  await expect.element(choice('view', 'Deny')).toBeDisabled()
  await expect.element(choice('send', 'Deny')).toBeEnabled()
  await key('channel-save').click()
  await expect.element(page.getByText('Channel settings saved.')).toBeVisible()
  const place = { communityId: 'c', channelId: 'general', kind: 'role' }
  // Helpers gain bit 1 and keep the denied 2, Guests lose their 1, and "everyone" was added but
  // not changed, so nothing is sent for it.
  expect(fake.asked('setChannelOverwrite')).toEqual([
    { ...place, targetId: '1', allow: 1, deny: 2 },
    { ...place, targetId: '2', allow: 0, deny: 0 },
  ])
})
