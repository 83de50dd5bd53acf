/** How a channel is marked in words: who can read it, and how often one may write. */
import type { ChannelView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { durationText } from '../../l10n/times'

export const encryptionText = (l: L, { encrypted, isPrivate }: ChannelView) => {
  if (!encrypted) return l.channelOpenNotEncrypted
  return isPrivate ? l.encryptedPrivateLabel : l.encryptedLabel
}

export const slowModeText = (l: L, { slowModeApplies, slowModeSeconds }: ChannelView) =>
  slowModeApplies ? l.slowModeEvery(durationText(slowModeSeconds, l)) : l.slowModeExempt
