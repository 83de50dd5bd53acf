/** Mutes a channel, or a whole conversation. */
import { channelMuteKey, communityMuteKey } from '../../background/mutes'
import { muteAction } from '../parts/mutes'
import { type ChannelContext, placeName } from './channel_context'

/**
 * Outside a community the key leaves the channel out, so muting one channel of a conversation
 * mutes all of it; in a community each channel has its own key.
 */
export const muteKeyOf = ({ community, channel }: ChannelContext) =>
  community.kind === 'community'
    ? channelMuteKey(community.communityId, channel.channelId)
    : communityMuteKey(community.communityId)

export const muteChannelAction = (context: ChannelContext) => muteAction(muteKeyOf(context), placeName(context))
