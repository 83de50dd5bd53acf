/** A channel or conversation with where it belongs, as its views and actions are given it, and how people call it. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { HomeScreenState } from '../home/home_screen_state'

export interface ChannelContext {
  readonly home: HomeScreenState
  readonly community: CommunityView
  readonly channel: ChannelView
}

export const channelTitle = ({ name, isVoice }: ChannelView) => (isVoice ? name : `#${name}`)

/** A channel bears its own name, a conversation that of its people. */
export const placeName = ({ community, channel }: ChannelContext) =>
  community.kind === 'community' ? channelTitle(channel) : community.name
