/*
 * Checks the time functions for events with fixed moments, so that the results don't depend on
 * when the tests run. The time zone is switched through the environment within a test.
 */
import { afterEach, expect, test } from 'vitest'
import { EventItemView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { tr } from '../../l10n/locales'
import { eventTimeText, hourMs, proposedStart, upcomingEvents } from './event_times'

const zone = process.env.TZ
afterEach(() => {
  process.env.TZ = zone
})

test('the end of summer time doesn’t shift an event, and everybody sees it in their own time zone', () => {
  // In Berlin, clocks go back that night: this is the first of two times that they show 2:30.
  const now = Date.parse('2026-10-25T00:30:00Z')
  process.env.TZ = 'Europe/Berlin'
  // 2:30 in summer time is followed by the second 2:00, in winter time, which is 1:00 in UTC.
  const start = proposedStart(now)
  expect(new Date(start).toISOString()).toBe('2026-10-25T01:00:00.000Z')
  const event = { start, end: start + 24 * hourMs }
  expect(eventTimeText(tr, event)).toMatch(
    /^Sunday, October 25, 2026 at 2:00\sAM until Monday, October 26, 2026 at 2:00\sAM$/,
  )
  process.env.TZ = 'America/New_York'
  expect(eventTimeText(tr, event)).toMatch(/^Saturday, October 24, 2026 at 9:00\sPM until Sunday/)
  // full hours there are half past in UTC
  process.env.TZ = 'Asia/Kolkata'
  // 0:30 in UTC is 6:00 there, so rounding to full hours of UTC would give 30 minutes here.
  expect(new Date(proposedStart(now)).getMinutes()).toBe(0)
})

test('the channel list shows events that take place now or start within an hour', () => {
  const event = (id: string, start: number, live = false) => make(EventItemView, { id, start, live })
  const now = 10 * hourMs
  // The limit is inclusive: exactly an hour ahead still counts, a millisecond more doesn't.
  const events = [event('live', now - 1, true), event('soon', now + hourMs), event('later', now + hourMs + 1)]
  expect(upcomingEvents(events, now).map(({ id }) => id)).toEqual(['live', 'soon'])
})
