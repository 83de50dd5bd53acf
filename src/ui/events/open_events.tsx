/** Opens the list of a community's events. If the person joins one, joins its voice channel and opens it. */
import EventIcon from '@mui/icons-material/EventRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * Offers the dialog only voice channels that the person can view and that aren't marked `isAfk`.
 * The dialog's code is imported when it's needed. If no event is joined, the result is undefined
 * and nothing else happens. Otherwise the channel is opened without waiting for `joinVoice`.
 */
export const openEvents = async (home: HomeScreenState, { communityId, name, channels }: CommunityView) => {
  const voiceChannels = channels.filter(({ isVoice, canView, isAfk }) => isVoice && canView && !isAfk)
  const { showEventsDialog } = await import('./events_dialog')
  const joinedChannel = await showEventsDialog({ communityId, name, channels: voiceChannels })
  if (joinedChannel === undefined) return
  home.voice.joinVoice({ communityId, channelId: joinedChannel })
  await home.place.open(communityId, joinedChannel, { inDirect: false })
}

/**
 * Is `false` for a community of any other kind.
 */
export const eventsAction = (home: HomeScreenState, community: CommunityView): Action | false =>
  community.kind === 'community' && {
    key: 'events',
    label: tr.eventsMenu,
    icon: <EventIcon />,
    run: () => openEvents(home, community),
  }
