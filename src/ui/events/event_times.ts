/**
 * Times of events: as text, the proposed start of a new event, and which events are near. Times are stored in milliseconds
 * since 1970, so that everybody sees them in their own time zone.
 */
import type { EventItemView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { formatDateTime, formatEnd } from '../../l10n/times'

export const hourMs = 3600_000

export const eventTimeText = (l: L, { start, end }: Pick<EventItemView, 'start' | 'end'>) => {
  const from = formatDateTime(start, l)
  return end === 0 ? from : `${from} ${l.eventUntil(formatEnd(end, l, start))}`
}

/**
 * The next full hour. Calculated by subtracting, because setting minutes to 0 would give a time in the past when clocks go
 * back.
 */
export const proposedStart = (now: number) => {
  const inAnHour = new Date(now + hourMs)
  const past = (inAnHour.getMinutes() * 60 + inAnHour.getSeconds()) * 1000 + inAnHour.getMilliseconds()
  return inAnHour.getTime() - past
}

/** Events for the channel list: they take place now or start within an hour. */
export const upcomingEvents = (events: readonly EventItemView[], now = Date.now()) =>
  events.filter(({ live, start }) => live || (start > now && start <= now + hourMs))
