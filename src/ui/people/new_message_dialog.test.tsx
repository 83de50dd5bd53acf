/*
 * Drives the dialog for new conversations in a real browser page, with a fake core in place of the
 * real one. One test covers typed addresses and a failed first try, the other covers choosing
 * friends by name. Both wait for the promise of the dialog, which gives the new conversation's id.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { ConversationView, FriendView, ProfileView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showNewMessageDialog } from './new_message_dialog'

test('if a conversation can not start, the dialog says why and keeps the addresses', async () => {
  // The first try fails and the second succeeds, so one dialog goes through both.
  const startConversation = vi
    .fn()
    .mockRejectedValueOnce(new CoreError('the invite has expired'))
    .mockResolvedValueOnce(make(ConversationView, { conversationId: 'five' }))
  connectFakeCore({ startConversation: (people) => startConversation(people) })
  draw(<main />)
  const started = showNewMessageDialog()
  // Mixes all the separators: commas, semicolons, spaces and empty lines. The space at the end
  // must not produce an empty address.
  await field('conversation-addresses').fill('a::x, b::x;c::x\n\nd::x e::x ')
  await field('conversation-name').fill(' Five ')
  await key('conversation-start').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The invite has expired')
  // Nothing is typed again before this click, so the call below can only succeed with the text
  // that the dialog kept.
  await key('conversation-start').click()
  expect(await started).toBe('five')
  expect(startConversation).toHaveBeenLastCalledWith({
    addresses: ['a::x', 'b::x', 'c::x', 'd::x', 'e::x'],
    name: 'Five',
  })
})

test('friends are chosen by name', async () => {
  const friends = ['Ada', 'Bob', 'Cleo'].map((name) => make(FriendView, { id: name, name, relation: 'friend' }))
  const startConversation = vi.fn().mockResolvedValue(make(ConversationView, { conversationId: 'two' }))
  connectFakeCore({
    friends,
    // The dialog knows friends by id only and asks for each chosen one's profile to get the
    // address: "Bob" becomes "Bob::x".
    profile: ({ userId }) => make(ProfileView, { address: `${userId}::x` }),
    startConversation: (people) => startConversation(people),
  })
  draw(<main />)
  const started = showNewMessageDialog()
  await page.getByRole('button', { name: 'Bob' }).click()
  // Text without "::" counts as part of a name, so it filters the offered people: "cl" matches
  // Cleo but not Ada.
  await field('conversation-addresses').fill('cl')
  await expect.element(page.getByRole('button', { name: 'Ada' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Cleo' }).click()
  await key('conversation-start').click()
  expect(await started).toBe('two')
  // Choosing Cleo cleared the typed "cl". Otherwise it would be sent as a third address.
  expect(startConversation).toHaveBeenCalledWith({ addresses: ['Bob::x', 'Cleo::x'], name: '' })
})
