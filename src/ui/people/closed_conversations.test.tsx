/*
 * Drives the home screen against a fake core and checks which conversation rows are listed and
 * what the centre shows. Both tests build the core's answers from variables that they change
 * midway, so a later fetch returns a different list without a new setup. Rows are then acted on
 * through their context menus, and the expectations wait for the screen to follow.
 */
import { expect, test } from 'vitest'
import { channel, garden, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

const withBob = (unreadCount: number) =>
  make(core.CommunityView, {
    communityId: 'bob',
    name: 'Bob',
    kind: 'direct',
    userIds: ['bob'],
    memberCount: 2,
    unreadCount,
    channels: [channel('general', { unreadCount })],
  })

test('a closed conversation is listed again after the next message, and stays', async () => {
  let unread = 0
  // Goes up with every answer, so each fetch has a token of its own: '1', '2' and so on.
  let version = 0
  const { fake } = startHome({
    answers: {
      communitiesUpdate: () => ({ token: `${++version}`, communities: [garden, withBob(unread)] }),
    },
  })
  const row = key('conversation-bob')
  await key('direct-home').click()
  await row.click()
  await row.click({ button: 'right' })
  await key('close-conversation').click()
  await expect.element(key('friends-entry')).toHaveAttribute('aria-current', 'true')
  await expect.element(row).not.toBeInTheDocument()

  // With 1, the unread message brings the row back. With 0, nothing is unread and the friends page
  // is still open, so the row stays only if the first pass has really removed the conversation
  // from the closed ones.
  for (const count of [1, 0]) {
    unread = count
    fake.post('eventStream', 'bob')
    await expect.element(row).toBeVisible()
  }
})

test('after leaving the open conversation the friends page opens, not another chat', async () => {
  const left = { ...withBob(0), communityId: 'cleo', name: 'Cleo', userIds: ['cleo'] }
  let communities = [garden, left, withBob(0)]
  startHome({
    answers: {
      // The token is the number of communities, so it changes from '3' to '2' when one has been
      // left.
      communitiesUpdate: () => ({ token: `${communities.length}`, communities }),
      leaveCommunity: () => {
        communities = communities.filter((view) => view !== left)
      },
    },
  })
  await key('direct-home').click()
  await key('conversation-cleo').click()
  await key('conversation-cleo').click({ button: 'right' })
  await key('leave-conversation').click()
  await key('confirm-yes').click()
  await expect.element(key('conversation-cleo')).not.toBeInTheDocument()
  await expect.element(key('friends-entry')).toHaveAttribute('aria-current', 'true')
  await expect.element(key('composer')).not.toBeInTheDocument()
})
