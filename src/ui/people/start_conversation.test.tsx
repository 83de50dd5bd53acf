/*
 * Checks in a real browser that a late answer doesn't disturb what the person has done in the
 * meantime. Each test holds back one answer with a promise, types or opens something while it is
 * pending, then resolves it and looks at the screen again. For conversations, `messageBob` does
 * the first half and returns the function that lets the answer through, so a test must act before
 * it calls that function.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, garden, row, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

const writable = { canSend: true }
/**
 * Two channels, so that a test can move from one to the other while an answer is pending. Both are
 * writable, because the tests type into them.
 */
const community = { ...garden, channels: [channel('general', writable), channel('seeds', writable)] }
const talk = make(core.CommunityView, {
  communityId: 'talk',
  name: 'Bob',
  kind: 'direct',
  channels: [channel('chat', writable)],
})

/** Starts a conversation with Bob. The returned function lets the node answer. */
const messageBob = async () => {
  // Stays pending until the returned function resolves it, which leaves the test as much time as
  // it needs to type or to click.
  const created = Promise.withResolvers<core.ConversationView>()
  const communities: core.CommunityView[] = [community]
  startHome({
    members: [make(core.MemberView, { userId: 'bob', name: 'Bob' })],
    answers: {
      // The token follows the number of communities: "1" at first and "2" once the conversation is
      // added, so the two states can be told apart. The list is copied, so that the later push
      // doesn't alter an answer that was already given.
      communitiesUpdate: () => ({ token: `${communities.length}`, communities: [...communities] }),
      profile: make(core.ProfileView, { id: 'bob', name: 'Bob' }),
      messagePeer: () => created.promise,
      sendTyping: undefined,
      findLink: undefined,
    },
  })
  await key('member-bob').click()
  await key('profile-message').click()
  return () => {
    // Added before the promise is resolved, so that the conversation is already in the list when
    // the code that waits for its id continues.
    communities.push(talk)
    created.resolve(make(core.ConversationView, { conversationId: 'talk' }))
  }
}

test('text typed while a conversation is created appears in its text field', async () => {
  const arrive = await messageBob()
  await userEvent.keyboard('a secret{Enter}')
  arrive()
  await expect.element(key('composer')).toHaveValue('a secret')
  await userEvent.keyboard(', you know')
  await expect.element(key('composer')).toHaveValue('a secret, you know')
})

test('what the person opens while an invitation is being accepted stays open', async () => {
  const joined = Promise.withResolvers<string>()
  startHome({
    communities: [community, talk],
    answers: {
      checkInvites: [make(core.InviteView, { id: 1, inviterId: 'bob', inviterName: 'Bob', kind: 'community' })],
      profile: make(core.ProfileView, { id: 'bob', name: 'Bob' }),
      joinInvite: () => joined.promise,
    },
  })
  await key('invites').click()
  await page.getByRole('button', { name: 'Join', exact: true }).click()
  await userEvent.keyboard('{Control>}k{/Control}')
  await expect.element(key('quick-switcher')).toBeVisible()
  joined.resolve('talk')
  // Waits for the notice first, because it shows that the answer has been handled. Without this,
  // the check below could pass before anything had a chance to close the switcher.
  await expect.element(page.getByText('Joined.')).toBeVisible()
  await expect.element(key('quick-switcher')).toBeVisible()
})

test('a channel that the person opens while a conversation is created stays open, with the typed text', async () => {
  const arrive = await messageBob()
  await row('seeds').click()
  await userEvent.keyboard('good soil')
  arrive()
  // Nothing on the screen is expected to change here, so there is no element to wait for. The
  // pause gives the late answer time to take effect before the text is checked.
  await new Promise((done) => setTimeout(done, 200))
  await expect.element(key('composer')).toHaveValue('good soil')
})
