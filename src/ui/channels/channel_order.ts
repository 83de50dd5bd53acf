/** Where channels stand in a community's list, and where they go when they are moved. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'

/** A place among the channels of a category; without one, among those at the top of the list. */
export interface ChannelPosition {
  readonly categoryId: number | undefined
  readonly position: number
}

/** Behind whatever else is there. */
export const last = 2 ** 30

/** The channels of a category in their order. Without one: those of no category that the community knows. */
export const channelsOf = ({ channels, categories }: CommunityView, categoryId: number | undefined) => {
  const known = new Set(categories.map((category) => category.categoryId))
  const categoryOf = (channel: ChannelView) =>
    channel.categoryId !== undefined && known.has(channel.categoryId) ? channel.categoryId : undefined
  return channels.filter((channel) => categoryOf(channel) === categoryId)
}

/** The category that the list shows a channel in. */
export const shownCategory = (community: CommunityView, channel: ChannelView) =>
  community.categories.find(({ categoryId }) => categoryId === channel.categoryId)?.categoryId

/** The place of the next channel that the person sees in the same category, above or below. */
export const placeBeside = (
  community: CommunityView,
  channel: ChannelView,
  step: 1 | -1,
): ChannelPosition | undefined => {
  const categoryId = shownCategory(community, channel)
  const siblings = channelsOf(community, categoryId)
  const seen = siblings.filter(({ canView }) => canView)
  const neighbour = seen[seen.indexOf(channel) + step]
  return neighbour && { categoryId, position: siblings.indexOf(neighbour) }
}

/** The same, going on into the next category where this one ends. */
export const placeBeyond = (
  community: CommunityView,
  channel: ChannelView,
  step: 1 | -1,
): ChannelPosition | undefined => {
  const groups = [undefined, ...community.categories.map(({ categoryId }) => categoryId)]
  const at = groups.indexOf(shownCategory(community, channel)) + step
  return (
    placeBeside(community, channel, step) ??
    (at in groups ? { categoryId: groups[at], position: step === 1 ? 0 : last } : undefined)
  )
}
