/** Goes to a message that was found somewhere else, into its thread if it stands in one. */
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import type { MessageIds } from '../messages/message_ids'

interface FoundMessage extends MessageIds {
  /** Empty for one in the channel itself. */
  readonly threadId: string
  readonly direct: boolean
}

export const goToMessage = async (home: HomeScreenState, found: FoundMessage) => {
  const { communityId, channelId, messageId, threadId, direct } = found
  const { history, place } = home
  const went = await place.open(communityId, channelId, { inDirect: direct })
  if (!went || home.ended || place.channel?.channelId !== channelId) return
  if (threadId !== '') place.openThread(threadId, ({ id }) => id === messageId)
  else if (!(await history.jumpTo(messageId))) showNotice(tr.jumpNotLoaded)
}
