/** When events are, in words, and what a new one begins with. Times are moments: everybody reads them on their own clock. */
import type { EventItemView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { formatDateTime, formatEnd } from '../../l10n/times'

export const hourMs = 3600_000

export const eventTimeText = (l: L, { start, end }: Pick<EventItemView, 'start' | 'end'>) => {
  const from = formatDateTime(start, l)
  return end === 0 ? from : `${from} ${l.eventUntil(formatEnd(end, l, start))}`
}

/** The next whole hour. Taken from the moment itself: set as a time of day it would be past where a clock goes back. */
export const proposedStart = (now: number) => {
  const inAnHour = new Date(now + hourMs)
  const past = (inAnHour.getMinutes() * 60 + inAnHour.getSeconds()) * 1000 + inAnHour.getMilliseconds()
  return inAnHour.getTime() - past
}

/** What stands in the channel list: it goes on now, or begins within the hour. */
export const upcomingEvents = (events: readonly EventItemView[], now = Date.now()) =>
  events.filter(({ live, start }) => live || (start > now && start <= now + hourMs))
