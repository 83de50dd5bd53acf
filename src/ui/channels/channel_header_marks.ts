/** How a channel is marked in words: who can read it, and how often one may write. */
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { durationText } from '../../l10n/times'

/** A bot that runs at the node reads what is sealed, too. */
export const isSealed = ({ encrypted, serverCanRead }: ChannelView) => encrypted && !serverCanRead

export const encryptionText = (l: L, { kind }: CommunityView, { encrypted, isPrivate, serverCanRead }: ChannelView) => {
  if (!encrypted) return l.channelOpenNotEncrypted
  if (serverCanRead) return kind === 'community' ? l.channelServerCanRead : l.conversationServerCanRead
  return isPrivate ? l.encryptedPrivateLabel : l.encryptedLabel
}

export const slowModeText = (l: L, { slowModeApplies, slowModeSeconds }: ChannelView) =>
  slowModeApplies ? l.slowModeEvery(durationText(slowModeSeconds, l)) : l.slowModeExempt
