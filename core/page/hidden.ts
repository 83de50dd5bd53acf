/** What a community's filter hides from everyone but its author. */

import { filterRefusal } from '../model/protection'
import type { Said } from '../model/said'
import type { ChannelCopy } from './channel_copy'
import type { Session } from './session'

export const isHidden = ({ me }: Session, { community, channelId }: ChannelCopy, said: Said) => {
  const { authorId, content, sentAt, editedAt, withdrawn, isCopied } = said
  // whoever follows an announcement channel wants what it says
  if (authorId === me || withdrawn || isCopied) return false
  return filterRefusal(community, channelId, { authorId, content, at: Math.max(sentAt, editedAt) }) !== undefined
}
