/**
 * Searches the messages of a community or conversation, and opens the one that the person chooses. If it is a reply, its thread
 * opens.
 */
import SearchIcon from '@mui/icons-material/SearchRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'
import { openProfile } from '../people/open_profile'

export const openSearch = async (home: HomeScreenState, { communityId, name, kind }: CommunityView) => {
  const { showSearchDialog } = await import('../messages/search_dialog')
  const hit = await showSearchDialog({
    communityId,
    name,
    hasChannels: kind === 'community',
    showPerson: (userId) => openProfile(home, userId),
    nodeProblem: () => home.sync.notice,
  })
  if (!hit || home.ended) return
  const { history, place } = home
  if (!(await place.open(communityId, hit.channelId, { inDirect: place.inDirect }))) return
  // a hit has no message id, so the message is found by its time
  if (hit.threadId) place.openThread(hit.threadId, ({ sentAt }) => sentAt === hit.sentAt)
  else if (!(await history.jumpToTime(hit.sentAt))) showNotice(tr.jumpNotLoaded)
}

export const searchAction = ({ home, community }: ChannelContext): Action => ({
  key: 'info-search',
  label: tr.channelSearchMessages,
  icon: <SearchIcon />,
  run: () => openSearch(home, community),
})
