/** Where the person's current call takes place: in a voice channel of a community, or in a conversation. */
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'

/** Undefined if there is no call, or if the page doesn't have its channel. */
export const voicePlace = (home: HomeScreenState): ChannelContext | undefined => {
  const { status } = home.voice
  const community = home.data.communities.find(({ communityId }) => communityId === status?.communityId)
  const channel = community?.channels.find(({ channelId }) => channelId === status?.channelId)
  return community && channel && { home, community, channel }
}

export const voicePlaceName = ({ community, channel }: ChannelContext) =>
  community.kind === 'community' ? `${channel.name} · ${community.name}` : community.name

/** Whether the chat of the person's call is open. A call in a conversation belongs to the conversation's only chat. */
export const isVoicePlaceOpen = (home: HomeScreenState) => {
  const place = voicePlace(home)
  if (!place || place.community.communityId !== home.place.communityId) return false
  return place.community.kind !== 'community' || place.channel.channelId === home.place.channel?.channelId
}

export const openVoicePlace = (home: HomeScreenState) => {
  const place = voicePlace(home)
  if (!place) return
  const { community, channel } = place
  if (community.kind !== 'community') return home.place.openConversation(community.communityId)
  return home.place.open(community.communityId, channel.channelId, { inDirect: false })
}
