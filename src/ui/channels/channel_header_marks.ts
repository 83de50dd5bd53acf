/** Texts that say who can read a channel, and how often members may write there. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { durationText } from '../../l10n/times'

/** Whether only members can read the channel. The server can read an encrypted channel if a bot that runs there may read it. */
export const isSealed = ({ encrypted, serverCanRead }: ChannelView) => encrypted && !serverCanRead

export const encryptionText = (l: L, { kind }: CommunityView, { encrypted, isPrivate, serverCanRead }: ChannelView) => {
  if (!encrypted) return l.channelOpenNotEncrypted
  if (serverCanRead) return kind === 'community' ? l.channelServerCanRead : l.conversationServerCanRead
  return isPrivate ? l.encryptedPrivateLabel : l.encryptedLabel
}

export const slowModeText = (l: L, { slowModeApplies, slowModeSeconds }: ChannelView) =>
  slowModeApplies ? l.slowModeEvery(durationText(slowModeSeconds, l)) : l.slowModeExempt
