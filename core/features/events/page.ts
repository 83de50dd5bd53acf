/** Serves a community's events to the application. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { type Community, may } from '../../model/community'
import { nameIn } from '../../model/names'
import { channel } from '../../model/rows'
import { fitPicture, type PictureNeeds, pictureRefusals } from '../../page/fit_picture'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { communityName } from '../feeds/communities'
import { fetchCommunityFile } from '../files/own'
import { type CalendarEvent, calendarOf } from './calendar'
import { isLive, isOver, largestCover } from './model'

const coverNeeds: PictureNeeds = {
  mostWidth: 1200,
  mostHeight: 1200,
  mostBytes: largestCover,
  ...pictureRefusals,
}

/**
 * Start and end are kept in the node's clock and converted for the page, while `live` compares the
 * unconverted event with the node's present time. Mixing the two clocks would shift it. A channel
 * that isn't found gives an empty name, and `hasCover` merely tells the page that it can ask for
 * the picture.
 */
const eventView = (session: Session, community: Community, item: CalendarEvent): core.EventItemView => {
  const { id, event, interested, meInterested } = item
  const { title, description, place, channelId, start, end, creatorId, cover } = event
  return {
    id,
    title,
    description,
    place,
    channelId,
    channelName: community.get(channel, channelId)?.name ?? '',
    start: session.toPageTime(community.id, start),
    end: session.toPageTime(community.id, end),
    interested,
    meInterested,
    creator: nameIn(community, creatorId),
    hasCover: cover !== '',
    live: isLive(event, session.now(community.id)),
  }
}

export const serveEvents = (table: OperationTable<Session>) => {
  // These two need no conversion here. Saving is served separately below, because its times and
  // cover must be changed first.
  forwardToCommunity(table, core.deleteEvent, core.setEventInterest)

  table.serve(core.scheduledEvents, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    // Events that are over are dropped by the community's clock, not by the page's.
    return calendarOf(session)
      .eventsOf(community)
      .filter(({ event }) => !isOver(event, session.now(communityId)))
      .map((item) => eventView(session, community, item))
  })

  table.serve(core.dueReminders, async (_args, session) => {
    const due = await calendarOf(session).due()
    // Reminders can come from several communities, so the community is split off from the item and
    // named beside the event.
    return due.map(({ community, ...item }) => ({
      communityId: community.id,
      communityName: communityName(session, community),
      event: eventView(session, community, item),
    }))
  })

  table.serve(core.mayManageEvents, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    // conversations have no events
    return community.about?.kind === 'community' && may(community, session.me, 'manageEvents')
  })

  table.serve(core.saveEvent, async ({ cover, ...event }, session) => {
    const { communityId, known: beforeEdit } = event
    const node = session.keeper(communityId)
    // An `end` that is undefined or 0 passes through unchanged; converting 0 with a clock
    // difference of 5000 ms would turn it into a real time.
    const withNodeTimes = <T extends { readonly start: number; readonly end?: number }>(times: T): T => ({
      ...times,
      start: session.toNodeTime(communityId, times.start),
      end: times.end && session.toNodeTime(communityId, times.end),
    })
    // Without a new cover the value goes on as it came. Fitting is awaited before the change, so a
    // picture that is refused with an error leaves the event unsaved.
    const fitted = cover && (await fitPicture(cover, coverNeeds)).content
    // `known` is the event as it was before the edit. Its times need the same conversion, or they
    // would be in another clock than the new ones.
    return node.change(core.saveEvent, {
      ...withNodeTimes(event),
      known: beforeEdit && withNodeTimes(beforeEdit),
      cover: fitted,
    })
  })

  table.serve(core.eventCover, ({ communityId, eventId }, session) => {
    const place = session.community(communityId)
    const found = calendarOf(session)
      .eventsOf(place.community)
      .find(({ id }) => id === eventId)
    // An unknown event and an event without a cover end in the same error.
    if (!found?.event.cover) throw new CoreError('no cover')
    return fetchCommunityFile(session, place, found.event.cover)
  })
}
