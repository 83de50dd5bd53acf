/** What can be done with the open channel or conversation as a whole. */
import SearchIcon from '@mui/icons-material/SearchRounded'
import { channelMuteKey, communityMuteKey } from '../../background/mutes'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { showSearchDialog } from '../message/search_dialog'
import { muteAction } from '../parts/mutes'
import { type OpenChannel, placeName } from './open_channel'

/**
 * A conversation is muted as a whole, so its channel doesn't matter for the key; in a community,
 * each channel has its own.
 */
export const muteKeyOf = ({ community, channel }: OpenChannel) =>
  community.kind === 'community'
    ? channelMuteKey(community.communityId, channel.channelId)
    : communityMuteKey(community.communityId)

/** Finds a message and goes there, into its thread if it stands in one. */
export const openSearch = async (home: HomeScreenState, { communityId, name }: CommunityView) => {
  const hit = await showSearchDialog({ communityId, name })
  // There is no hit if the dialog was closed without a choice, and the home screen may have ended
  // while it was open.
  if (!hit || home.ended) return
  const { place } = home
  // Must finish before the next step, since the thread and the jump both concern the channel
  // opened here.
  await place.open(communityId, hit.channelId, { inDirect: place.inDirect })
  if (hit.threadId) place.openThread(hit.threadId)
  else if (!(await place.jumpToTime(hit.sentAt))) showNotice(tr.jumpNotLoaded)
}

/**
 * The mute action's key and name are fixed when this list is built, so another open channel needs
 * a new list.
 */
export const headerActions = (open: OpenChannel): readonly Action[] => [
  {
    key: 'info-search',
    label: tr.channelSearchMessages,
    icon: <SearchIcon />,
    run: () => openSearch(open.home, open.community),
  },
  muteAction(muteKeyOf(open), placeName(open)),
]
