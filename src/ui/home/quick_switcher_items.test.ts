import { expect, test } from 'vitest'
import { ChannelView, CommunityView, FriendView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { friendItems, rankSwitchItems, switchItems, switchScore } from './quick_switcher_items'

test.each([
  ['gen', '#general', 1592],
  ['gen', 'general', 2593],
  ['G e N', 'general', 2593],
  ['  ', 'general', 0],
  ['neg', 'general', undefined],
])('%j scores against %j', (query, text, score) => {
  expect(switchScore(query, text)).toBe(score)
})

const channel = (name: string, fields: Partial<ChannelView> = {}) =>
  make(ChannelView, { channelId: name, name, canView: true, ...fields })

const communities = [
  make(CommunityView, {
    communityId: 'home',
    name: 'Home',
    kind: 'community',
    channels: [channel('general'), channel('staff', { canView: false }), channel('Garage', { isVoice: true })],
  }),
  make(CommunityView, { communityId: 'geo', name: 'Geology', kind: 'community' }),
  make(CommunityView, { communityId: 'bob', name: 'Bob', kind: 'direct', userIds: ['bob-1', 'me'] }),
]
const places = switchItems(communities)
const titles = (query: string) => rankSwitchItems(query, places).map(({ title }) => title)

test('everything that can be opened is found, the best match first', () => {
  expect(titles('')).toEqual(['Home', '#general', 'Garage', 'Geology', 'Bob'])
  expect(titles('ge')).toEqual(['Geology', '#general', 'Garage'])
  expect(titles('gen home')).toEqual(['#general'])
  expect(titles('xyz')).toEqual([])
})

test('a friend is found though somebody else with the same name has a conversation', () => {
  const friends = ['bob-1', 'bob-2'].map((id) => make(FriendView, { id, name: 'Bob', relation: 'friend' }))
  expect(friendItems(friends, communities).map(({ person }) => person)).toEqual(['bob-2'])
})
