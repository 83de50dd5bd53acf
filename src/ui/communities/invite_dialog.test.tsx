/*
 * Runs the invite dialog against a fake core that can refuse requests. The first test goes through
 * links and personal addresses, including wrong input and a retry. The others check the notice of
 * a paused community, and the way from a link that works only locally to one on another node.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { garden } from '../../../tests/home'
import { draw, field, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showInviteDialog } from './invite_dialog'

test('people are invited by their full address, or with a link', async () => {
  const links = ['first', 'second']
  // Only the first call fails. The second one succeeds, so the same input can be sent again from
  // the dialog that stayed open.
  const invitePerson = vi.fn().mockRejectedValueOnce(new CoreError('the invite has expired'))
  const fake = connectFakeCore({
    invitePerson: (person) => invitePerson(person),
    createInvite: () => links.shift() ?? '',
    // Refuses an address without a dot and otherwise adds the scheme. The request at the end has
    // that scheme, which shows that the returned address is sent and not the typed one.
    checkNode: ({ serverAddress }) => {
      if (!serverAddress.includes('.')) throw new CoreError(`not a node address: ${serverAddress}`)
      return `https://${serverAddress}`
    },
  })
  draw(<main />)
  // Not awaited yet, since it resolves when the dialog closes, after the retry below.
  const invited = showInviteDialog({ ...garden, communityId: 'books' })
  await key('invite-link-create').click()
  await expect.element(key('invite-link')).toHaveTextContent('first')
  await key('invite-link-days').getByRole('combobox').click()
  // Another validity makes the first link disappear, because that one was created for 7 days.
  await page.getByRole('option', { name: '30 days' }).click()
  await expect.element(key('invite-link')).not.toBeInTheDocument()
  await key('invite-link-create').click()
  await expect.element(key('invite-link')).toHaveTextContent('second')
  expect(fake.asked('createInvite')).toEqual([
    { communityId: 'books', validDays: 7 },
    { communityId: 'books', validDays: 30 },
  ])

  // None of these inputs gets as far as invitePerson: the calls compared at the end are just the
  // failed one and its retry.
  for (const [typed, answer] of [
    ['ada', "That's only an account ID."],
    [' :: home.example', 'The account ID is missing'],
    ['ada::home', 'Not a node address: home'],
  ] as const) {
    await field('invite-address').fill(typed)
    await key('invite-person').click()
    await expect.element(page.getByText(answer)).toBeVisible()
  }
  // Spaces are cut off around the whole text and around both parts.
  await field('invite-address').fill(' ada :: home.example ')
  await key('invite-person').click()
  await expect.element(page.getByText('The invite has expired')).toBeVisible()
  await key('invite-person').click()
  expect(await invited).toBe(true)
  const person = { communityId: 'books', userId: 'ada', serverAddress: 'https://home.example' }
  expect(invitePerson.mock.calls).toEqual([[person], [person]])
})

test('the invite dialog says if the community takes no new members at the moment', async () => {
  // Paused alone is enough for the notice, without a raid.
  connectFakeCore({ protection: make(core.ProtectionView, { paused: true }) })
  draw(<main />)
  showInviteDialog(garden)
  await expect.element(page.getByText("This community isn't taking new members right now")).toBeVisible()
})

test('if an invite link only works on this computer, the owner can move the community and gets a link that works everywhere', async () => {
  // The first link points to this computer and the second to the new node, so creating a link
  // again after the move gives a different result.
  const addresses = ['http://127.0.0.1:20000', 'https://chat.example.org']
  connectFakeCore({
    createInvite: () => `${addresses.shift()}/join#1`,
    nodeLatencies: [],
    bots: [],
    checkNode: ({ serverAddress }) => `https://${serverAddress}`,
    moveCommunity: undefined,
  })
  draw(<main />)
  showInviteDialog({ ...garden, isOwner: true })
  await key('invite-link-create').click()
  await key('invite-move').click()
  await field('move-address').fill('chat.example.org')
  await key('community-move').click()
  await expect.element(key('invite-link')).toHaveTextContent('https://chat.example.org/join#1')
  await expect.element(key('invite-move')).not.toBeInTheDocument()
})
