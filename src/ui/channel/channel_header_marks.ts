/** How a channel is marked in words: who can read it, and how often one may write. */
import type { ChannelView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'

/** A number of seconds in its largest whole unit. */
export const durationText = (seconds: number, l = tr) => {
  if (seconds < 60) return l.unitSeconds(seconds)
  return seconds < 3600 ? l.unitMinutes(Math.floor(seconds / 60)) : l.unitHours(Math.floor(seconds / 3600))
}

export const encryptionText = (l: L, { encrypted, isPrivate }: ChannelView) => {
  if (!encrypted) return l.channelOpenNotEncrypted
  return isPrivate ? l.encryptedPrivateLabel : l.encryptedLabel
}

export const slowModeText = (l: L, { slowModeApplies, slowModeSeconds }: ChannelView) =>
  slowModeApplies ? l.slowModeEvery(durationText(slowModeSeconds, l)) : l.slowModeExempt
