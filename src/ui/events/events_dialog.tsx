/** The dialog that lists a community's events. Members can ask to be reminded; some may create, edit and delete events. */
import AddIcon from '@mui/icons-material/AddRounded'
import InterestedIcon from '@mui/icons-material/NotificationsActiveRounded'
import BellIcon from '@mui/icons-material/NotificationsNoneRounded'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { FormattedText } from '../messages/formatted_text'
import { AppDialog } from '../parts/app_dialog'
import { confirm } from '../parts/confirmation'
import { SizedPicture } from '../parts/sized_picture'
import { WhenFetched } from '../parts/when_fetched'
import { showEventEditor } from './event_editor'
import type { EventCommunity } from './event_editor_state'
import { eventTimeText } from './event_times'
import style from './events_dialog.module.css'
import { LiveBadge } from './live_badge'

/**
 * Fetches a community's events together with whether the person may manage them, and shows each
 * event as a card. A card's buttons call the dialog's state, which sends the change to the core or
 * opens the editor and then fetches the whole list again, instead of altering it in place. The
 * core's 'events' notice also leads to a new fetch, both of the list and of the covers, which have
 * a state of their own. Joining an event only closes the dialog with the channel's id: the caller
 * does the rest.
 */
interface EventList {
  readonly events: readonly core.EventItemView[]
  readonly mayManage: boolean
}

class EventsDialogState extends ViewState {
  /**
   * Both requests run side by side and end up in one value, so that the cards and the buttons for
   * managing appear together. If either fails, `Promise.all` rejects and there is no half-filled
   * list. The function reads `community` when it runs, not when this field is set up, as the
   * constructor's parameter may not be stored yet then.
   */
  readonly list = new Fetched<EventList>(async () => {
    const { communityId } = this.community
    const [events, mayManage] = await Promise.all([
      core.scheduledEvents({ communityId, fresh: true }),
      core.mayManageEvents({ communityId }),
    ])
    return { events, mayManage }
  })

  constructor(private readonly community: EventCommunity) {
    super()
  }

  override start() {
    this.list.load()
    this.own(onCoreEvent('events', () => this.list.refresh()))
  }

  /**
   * Sends the wanted state, not a request to toggle: the card passes `!meInterested`, so a chip
   * that shows false sends true. The chip itself changes only when the list has been fetched
   * again.
   */
  setInterest({ id: eventId }: core.EventItemView, meInterested: boolean) {
    return this.#change(() => core.setEventInterest({ communityId: this.community.communityId, eventId, meInterested }))
  }

  /**
   * Called without an event by the button for a new one, and with the card's event to change it. A
   * falsy result from the editor leaves the list as it is.
   */
  async edit(event?: core.EventItemView) {
    if (await showEventEditor(this.community, event)) await this.list.refresh()
  }

  /**
   * The question names the event's title. Without a yes, nothing is sent and the list isn't
   * fetched again.
   */
  async delete({ id: eventId, title }: core.EventItemView) {
    const sure = await confirm({ title: tr.eventDeleteAsk(title), yes: tr.eventDelete, danger: true })
    if (sure) await this.#change(() => core.deleteEvent({ communityId: this.community.communityId, eventId }))
  }

  /**
   * The work has to be awaited before the refresh: if both ran at once, the list could still be
   * the one from before the change. What `attempt` returns isn't looked at.
   */
  async #change(work: () => Promise<unknown>) {
    await attempt(work)
    await this.list.refresh()
  }
}

/**
 * Each card with a cover has its own one of these, so the list of events can be shown without
 * waiting for pictures.
 */
class CoverState extends ViewState {
  /**
   * Set in the constructor because the request needs both ids, which are kept only in its closure
   * and not as fields.
   */
  readonly picture: Fetched<Uint8Array>

  constructor(communityId: string, eventId: string) {
    super()
    this.picture = new Fetched(() => core.eventCover({ communityId, eventId }))
  }

  override start() {
    this.picture.refresh()
    // the picture may have changed
    this.own(onCoreEvent('events', () => this.picture.refresh()))
  }
}

/**
 * Draws nothing as long as there is no picture, so the card's text stands alone until then.
 */
const EventCover = observer(({ communityId, eventId }: { readonly communityId: string; readonly eventId: string }) => {
  const { picture } = useViewState(() => new CoverState(communityId, eventId))
  const l = useL()
  return (
    picture.value && (
      <SizedPicture bytes={picture.value} height={140} label={l.eventCoverPicture} className={style.cover} />
    )
  )
})

interface EventCardProps {
  readonly state: EventsDialogState
  readonly communityId: string
  readonly event: core.EventItemView
  readonly mayManage: boolean
  readonly onJoin: () => void
}

/**
 * Needs no `observer`: all it shows comes from its props, and the dialog renders it again with new
 * event objects after each fetch. An empty `channelId` means that the event takes place somewhere
 * described by the text in `place`; otherwise the channel's name is shown. The button for joining
 * needs a live event with a channel, so a live event with `channelId` '' gets the badge but no
 * such button.
 */
const EventCard = ({ state, communityId, event, mayManage, onJoin }: EventCardProps) => {
  const l = useL()
  const { id, title, live, description, channelId, channelName, place, interested, creator, meInterested } = event
  return (
    <li data-key={`event-${id}`} className={style.event}>
      {event.hasCover && <EventCover communityId={communityId} eventId={id} />}
      <h3 className={style.title}>
        {title}
        {live && <LiveBadge />}
      </h3>
      <p className={style.fact}>{eventTimeText(l, event)}</p>
      <div className={style.fact}>
        {channelId === '' ? <FormattedText text={place} /> : l.eventInChannel(channelName)}
      </div>
      {description !== '' && (
        <div className={style.description}>
          <FormattedText text={description} />
        </div>
      )}
      <p className={style.count}>
        {l.middleDotPair({ first: l.eventInterestedCount(interested), second: l.eventBy(creator) })}
      </p>
      <div className={style.actions}>
        <Chip
          data-key={`event-interest-${id}`}
          icon={meInterested ? <InterestedIcon /> : <BellIcon />}
          label={l.eventInterested}
          aria-pressed={meInterested}
          color={meInterested ? 'primary' : 'default'}
          variant={meInterested ? 'filled' : 'outlined'}
          onClick={() => state.setInterest(event, !meInterested)}
        />
        {live && channelId !== '' && (
          <Button data-key={`event-join-${id}`} onClick={onJoin}>
            {l.eventJoin}
          </Button>
        )}
        {mayManage && (
          <>
            <Button data-key={`event-edit-${id}`} onClick={() => state.edit(event)}>
              {l.eventEdit}
            </Button>
            <Button data-key={`event-delete-${id}`} className={style.delete} onClick={() => state.delete(event)}>
              {l.eventDelete}
            </Button>
          </>
        )}
      </div>
    </li>
  )
}

interface EventsDialogProps extends EventCommunity {
  readonly close: (channelId: string) => void
}

/**
 * The rest of the props, without `close`, is the `EventCommunity` that the state needs and hands
 * on to the editor. The button for a new event stands outside `WhenFetched`, so it is there for an
 * empty list too, but not before `mayManage` is known.
 */
const EventsDialog = observer(({ close, ...community }: EventsDialogProps) => {
  const state = useViewState(() => new EventsDialogState(community))
  const l = useL()
  const { communityId, name } = community
  const { list } = state
  return (
    <AppDialog title={l.eventsTitle(name)} width={560}>
      {list.value?.mayManage && (
        <Button
          data-key="event-new"
          variant="contained"
          startIcon={<AddIcon />}
          className={style.new}
          onClick={() => state.edit()}
        >
          {l.eventNew}
        </Button>
      )}
      <WhenFetched fetched={list}>
        {({ events, mayManage }) =>
          events.length === 0 ? (
            <p role="status" className={style.empty}>
              {l.eventsEmpty}
            </p>
          ) : (
            <ul className={style.events}>
              {events.map((event) => (
                <EventCard
                  key={event.id}
                  state={state}
                  communityId={communityId}
                  event={event}
                  mayManage={mayManage}
                  onJoin={() => close(event.channelId)}
                />
              ))}
            </ul>
          )
        }
      </WhenFetched>
    </AppDialog>
  )
})

/** Returns the voice channel of the event that the person wants to join, or undefined. */
export const showEventsDialog = (community: EventCommunity) =>
  showDialog<string>((close) => <EventsDialog {...community} close={close} />)
