/** Opens a message that was found elsewhere, such as in the inbox. If it is a reply, its thread opens. */
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import type { MessageIds } from '../messages/message_ids'

interface FoundMessage extends MessageIds {
  /** Empty if the message isn't in a thread. */
  readonly threadId: string
  /** The message is in a conversation, not in a community. */
  readonly direct: boolean
}

export const goToMessage = async (home: HomeScreenState, found: FoundMessage) => {
  const { communityId, channelId, messageId, threadId, direct } = found
  const { history, place } = home
  const went = await place.open(communityId, channelId, { inDirect: direct })
  // the person may have opened something else meanwhile, or can't read the channel any more
  if (!went || home.ended || place.channel?.channelId !== channelId) return
  if (threadId !== '') place.openThread(threadId, ({ id }) => id === messageId)
  else if (!(await history.jumpTo(messageId))) showNotice(tr.jumpNotLoaded)
}
