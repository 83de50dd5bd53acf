/** Lists events that take place now or start within an hour, above the community's channels. */
import EventIcon from '@mui/icons-material/EventRounded'
import { observer } from 'mobx-react-lite'
import type { CommunityView } from '../../core_bridge/core'
import { formatTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import list from '../parts/home_list.module.css'
import style from './event_rows.module.css'
import { LiveBadge } from './live_badge'
import { openEvents } from './open_events'

/**
 * Draws a button for each upcoming event of the home screen's state, and a click on any of them
 * opens the community's events. The selection is made in that state, so this component neither
 * filters nor sorts. As an observer it is redrawn when the list changes, and it adds nothing to
 * the page when the list is empty.
 */
interface EventRowsProps {
  readonly home: HomeScreenState
  readonly community: CommunityView
}

export const EventRows = observer(({ home, community }: EventRowsProps) => {
  const l = useL()
  // A running event shows the badge in place of its start time, which then remains readable in the
  // tip.
  return home.events.upcoming.map(({ id, title, live, start }) => (
    <button
      key={id}
      type="button"
      data-key={`event-row-${id}`}
      className={`${list.row} ${style.row}`}
      data-tip={l.eventLine({ event: title, time: formatTime(start, l) })}
      onClick={() => openEvents(home, community)}
    >
      <EventIcon className={live ? style.liveIcon : style.icon} titleAccess={l.eventsMenu} />
      <span className={style.title}>{title}</span>
      {live ? <LiveBadge /> : <span className={style.time}>{formatTime(start, l)}</span>}
    </button>
  ))
})
