/*
 * Checks how conversations are merged into list entries, using views that each have one unread
 * message unless a test says otherwise.
 */
import { expect, test } from 'vitest'
import { CommunityView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { conversationsOf } from './merged_conversations'

const conversation = (communityId: string, fields: Partial<CommunityView>) =>
  make(CommunityView, { communityId, kind: 'direct', unreadCount: 1, ...fields })

test('each person is listed once, with the accepted conversation and the unread messages of all', () => {
  // Bob's three direct conversations add up to 1 + 1 + 1 = 3 unread. "waiting" loses because it is
  // pending, and "first" sorts before "second". The group stays separate although Bob is in it,
  // and the community is skipped.
  const conversations = conversationsOf([
    conversation('waiting', { userIds: ['bob'], pendingNames: ['Bob'] }),
    conversation('hike', { kind: 'group', userIds: ['bob', 'eve'] }),
    conversation('garden', { kind: 'community' }),
    conversation('second', { userIds: ['bob'] }),
    conversation('first', { userIds: ['bob'] }),
  ])
  expect(conversations.map(({ view, unread }) => [view.communityId, unread])).toEqual([
    ['first', 3],
    ['hike', 1],
  ])
})
