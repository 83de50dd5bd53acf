/** By what the core finds a channel, and a message in it. */

export interface ChannelIds {
  readonly communityId: string
  readonly channelId: string
}

export interface MessageIds extends ChannelIds {
  readonly messageId: string
}
