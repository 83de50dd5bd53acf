/** Whether a community's filter hides a message. Its author still sees it. */

import { authorThen } from '../model/community'
import { filterRefusal, filters } from '../model/protection'
import type { Said } from '../model/said'
import type { ChannelCopy } from './channel_copy'
import type { Session } from './session'

/** The last answer for each message, and what it was made from. Unread messages are checked whenever something changes. */
const answers = new WeakMap<Said, { readonly madeFrom: readonly unknown[]; readonly isHidden: boolean }>()

export const isHiddenByFilter = ({ me }: Session, { community, channelId }: ChannelCopy, said: Said) => {
  const { authorId, content, sentAt, editedAt, withdrawn, isCopied } = said
  // copied announcements aren't filtered: the community follows the channel that they come from
  if (authorId === me || withdrawn || isCopied) return false
  const author = authorThen(community, channelId, said)
  const madeFrom = [community.get(filters, ''), author]
  const known = answers.get(said)
  if (known?.madeFrom.every((one, i) => one === madeFrom[i])) return known.isHidden
  const isHidden = filterRefusal(community, { author, content, at: Math.max(sentAt, editedAt) }) !== undefined
  answers.set(said, { madeFrom, isHidden })
  return isHidden
}
