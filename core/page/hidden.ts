/** Whether a community's filter hides a message. Its author still sees it. */

import { authorThen } from '../model/community'
import { filterRefusal } from '../model/protection'
import type { Said } from '../model/said'
import type { ChannelCopy } from './channel_copy'
import type { Session } from './session'

export const isHiddenByFilter = ({ me }: Session, { community, channelId }: ChannelCopy, said: Said) => {
  const { authorId, content, sentAt, editedAt, withdrawn, isCopied } = said
  // copied announcements aren't filtered: the community follows the channel that they come from
  if (authorId === me || withdrawn || isCopied) return false
  const author = authorThen(community, channelId, said)
  return filterRefusal(community, { author, content, at: Math.max(sentAt, editedAt) }) !== undefined
}
