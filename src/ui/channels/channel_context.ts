/** A channel or conversation with its community, as views and actions need it, and the names that people see. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { HomeScreenState } from '../home/home_screen_state'

export interface ChannelContext {
  readonly home: HomeScreenState
  readonly community: CommunityView
  readonly channel: ChannelView
}

export const channelTitle = ({ name, isVoice }: ChannelView) => (isVoice ? name : `#${name}`)

/** The name of a channel. A conversation has the name of its people instead. */
export const placeName = ({ community, channel }: ChannelContext) =>
  community.kind === 'community' ? channelTitle(channel) : community.name
