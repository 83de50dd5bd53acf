/*
 * Renders the home screen with a direct conversation whose other person is gone, opens it by
 * clicking, and checks the notice shown above its messages. Both cases share one conversation and
 * differ only in `declined`.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { channel, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

/**
 * A `memberCount` of 1 leaves only the person themselves, which is what makes `LeftNotice` apply.
 */
const withBob = make(core.CommunityView, {
  communityId: 'bob',
  name: 'Bob',
  kind: 'direct',
  userIds: ['bob'],
  memberCount: 1,
  isOwner: true,
  channels: [channel('general')],
})

// An empty `declined` gives the text for someone who left; the reason 'deleted' gives the one for
// a lost account.
test.each([
  { declined: [], text: "If you write something, they're invited again." },
  { declined: [{ id: 'bob', name: 'Bob', reason: 'deleted' as const }], text: 'Bob no longer has an account.' },
])('a conversation without its other person says why: $text', async ({ declined, text }) => {
  startHome({ communities: [{ ...withBob, declined }] })
  await key('direct-home').click()
  await key('conversation-bob').click()
  await expect.element(page.getByText(text)).toBeVisible()
  // closing the conversation would delete its messages
  await expect.element(key('close-conversation')).not.toBeInTheDocument()
})
