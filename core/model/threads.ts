/** In which thread a message is shown. */
import type { Community } from './community'
import { channel } from './rows'
import type { Said } from './said'

const isForum = (community: Community, channelId: string) => {
  const row = community.get(channel, channelId)
  // a voice channel can have the kind too, but its chat has no posts
  return row?.kind === 'forum' && !row.isVoice
}

/** The thread that shows a message; empty for one in the main list. In a forum each post is a thread. */
export const threadWith = (
  { community, channelId }: { readonly community: Community; readonly channelId: string },
  { id, threadId }: Pick<Said, 'id' | 'threadId'>,
) => (threadId === '' && isForum(community, channelId) ? id : threadId)
