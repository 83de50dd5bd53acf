/** The order of channels in a community's list, and the position to which a move leads. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'

/** A position among the channels of a category or, without one, among those at the top of the list. */
export interface ChannelPosition {
  readonly categoryId: number | undefined
  readonly position: number
}

/** The position after all others. */
export const atEnd = 2 ** 30

/**
 * The channels of a category in their order. If `categoryId` is undefined: those without a category, or with an unknown one.
 */
export const channelsOf = ({ channels, categories }: CommunityView, categoryId: number | undefined) => {
  const existing = new Set(categories.map((category) => category.categoryId))
  const categoryOf = (channel: ChannelView) =>
    channel.categoryId !== undefined && existing.has(channel.categoryId) ? channel.categoryId : undefined
  return channels.filter((channel) => categoryOf(channel) === categoryId)
}

/** The category under which the list shows a channel. */
export const shownCategory = (community: CommunityView, channel: ChannelView) =>
  community.categories.find(({ categoryId }) => categoryId === channel.categoryId)?.categoryId

/** The position of the next channel above or below that the person can see in the same category. */
export const positionInCategory = (
  community: CommunityView,
  channel: ChannelView,
  step: 1 | -1,
): ChannelPosition | undefined => {
  const categoryId = shownCategory(community, channel)
  const siblings = channelsOf(community, categoryId)
  const visible = siblings.filter(({ canView }) => canView)
  const neighbour = visible[visible.indexOf(channel) + step]
  return neighbour && { categoryId, position: siblings.indexOf(neighbour) }
}

/** Like `positionInCategory`, but at the end of a category it continues in the next one. */
export const positionInList = (
  community: CommunityView,
  channel: ChannelView,
  step: 1 | -1,
): ChannelPosition | undefined => {
  // undefined stands for the top of the list, where the channels without a category are
  const groups = [undefined, ...community.categories.map(({ categoryId }) => categoryId)]
  const nextGroup = groups.indexOf(shownCategory(community, channel)) + step
  return (
    positionInCategory(community, channel, step) ??
    (nextGroup in groups ? { categoryId: groups[nextGroup], position: step === 1 ? 0 : atEnd } : undefined)
  )
}
