/** By what the core finds a channel, and a message in it. */

export interface ChannelIds {
  readonly communityId: string
  readonly channelId: string
}

export interface MessageIds extends ChannelIds {
  readonly messageId: string
}

/** Names a message among all messages: its id alone was chosen by whoever wrote it. */
export const messageKey = (message: MessageIds) => `${message.communityId}/${message.channelId}/${message.messageId}`

/** Names a channel among all channels. */
export const channelKey = ({ communityId, channelId }: ChannelIds) => `${communityId}/${channelId}`
