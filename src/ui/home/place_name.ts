/** How people call the places where they write and talk. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'

export const channelTitle = ({ name, isVoice }: Pick<ChannelView, 'name' | 'isVoice'>) => (isVoice ? name : `#${name}`)

interface Place {
  readonly community: CommunityView
  readonly channel: ChannelView
}

/** A channel bears its own name, a conversation that of its people. */
export const placeName = ({ community, channel }: Place) =>
  community.kind === 'community' ? channelTitle(channel) : community.name
