/** The ids by which the core finds a channel, and a message in it. */

export interface ChannelIds {
  readonly communityId: string
  readonly channelId: string
}

export interface MessageIds extends ChannelIds {
  readonly messageId: string
}

/** Identifies a message among all messages. Its id isn't enough for that, because the author's device chose it. */
export const messageKey = (message: MessageIds) => `${message.communityId}/${message.channelId}/${message.messageId}`

/** Identifies a channel among all channels. */
export const channelKey = ({ communityId, channelId }: ChannelIds) => `${communityId}/${channelId}`
