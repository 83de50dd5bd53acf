/** The channel or conversation in front of the person, as its views are given it, and how people call it. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { HomeScreenState } from '../home/home_screen_state'

export interface OpenChannel {
  readonly home: HomeScreenState
  readonly community: CommunityView
  readonly channel: ChannelView
}

export const channelTitle = ({ name, isVoice }: ChannelView) => (isVoice ? name : `#${name}`)

/** A channel bears its own name, a conversation that of its people. */
export const placeName = ({ community, channel }: OpenChannel) =>
  community.kind === 'community' ? channelTitle(channel) : community.name
