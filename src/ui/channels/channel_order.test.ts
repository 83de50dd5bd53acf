/*
 * Checks how channels are grouped and where a step up or down leads. One small community serves
 * all cases, and each row of the table goes through both position functions, whose results may
 * differ only where the step leaves the category.
 */
import { expect, test } from 'vitest'
import { CategoryView, ChannelView, CommunityView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { atEnd, type ChannelPosition, channelsOf, positionInCategory, positionInList } from './channel_order'

const channel = (name: string, categoryId?: number, canView = true) =>
  make(ChannelView, { channelId: name, name, categoryId, canView })

/**
 * Category 1 holds a, hidden and b at positions 0, 1 and 2. Category 9 of `lost` doesn't exist,
 * and category 2 is empty.
 */
const community = make(CommunityView, {
  categories: [make(CategoryView, { categoryId: 1 }), make(CategoryView, { categoryId: 2 })],
  channels: [channel('top'), channel('a', 1), channel('hidden', 1, false), channel('b', 1), channel('lost', 9)],
})
const named = (name: string) => community.channels.find((one) => one.name === name) ?? channel(name)

test('a channel whose category does not exist is listed at the top', () => {
  expect(channelsOf(community, undefined).map(({ name }) => name)).toEqual(['top', 'lost'])
})

test.each<[name: string, step: 1 | -1, to: ChannelPosition | undefined]>([
  // past the hidden channel, which stays where it is
  ['a', 1, { categoryId: 1, position: 2 }],
  ['b', -1, { categoryId: 1, position: 0 }],
  // into the next category, and out of the first one
  ['b', 1, { categoryId: 2, position: 0 }],
  ['a', -1, { categoryId: undefined, position: atEnd }],
  ['top', -1, undefined],
])('%s moves by %i', (name, step, to) => {
  // It has to be the very object from the community, because the functions look it up with
  // `indexOf`.
  const channel = named(name)
  expect(positionInList(community, channel, step)).toEqual(to)
  const staysInside = to?.categoryId === channel.categoryId
  expect(positionInCategory(community, channel, step)).toEqual(staysInside ? to : undefined)
})
