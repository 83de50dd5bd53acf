/** The community or conversation, and its channel, of the person's current call; undefined if the page doesn't have them. */
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'

export const voicePlace = (home: HomeScreenState): ChannelContext | undefined => {
  const { status } = home.voice
  const community = home.data.communities.find(({ communityId }) => communityId === status?.communityId)
  const channel = community?.channels.find(({ channelId }) => channelId === status?.channelId)
  return community && channel && { home, community, channel }
}

export const voicePlaceName = ({ community, channel }: ChannelContext) =>
  community.kind === 'community' ? `${channel.name} · ${community.name}` : community.name
