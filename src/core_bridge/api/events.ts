/** Events of a community, and reminders of them. */
import { asyncOperation } from '../operations'
import { bool, bytes, i64, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const EventItemView = record('EventItemView', {
  id: text,
  title: text,
  description: text, // description, may be empty
  place: text, // where it is held when not in a voice channel
  channelId: text, // its voice channel; empty: held elsewhere
  channelName: text,
  start: u64, // start, milliseconds since 1970
  end: u64, // end, milliseconds since 1970; 0: none
  interested: u32, // number of interested people
  meInterested: bool, // the user is interested
  creator: text, // name of the person who created it
  hasCover: bool, // it has a cover picture
  live: bool, // it is running now
})
export type EventItemView = Value<typeof EventItemView>

export const ReminderView = record('ReminderView', {
  communityId: text, // the community, opened by tapping the notification
  communityName: text, // its name, first part of the notification text
  event: EventItemView, // the event that is due
})
export type ReminderView = Value<typeof ReminderView>

export const deleteEvent = asyncOperation(69, { communityId: text, eventId: text }, nothing)
export const dueReminders = asyncOperation(81, {}, list(ReminderView))
export const eventCover = asyncOperation(89, { communityId: text, eventId: text }, bytes)
export const mayManageEvents = asyncOperation(166, { communityId: text }, bool)
export const saveEvent = asyncOperation(
  242,
  {
    communityId: text,
    eventId: optional(text),
    title: text,
    description: text,
    place: text,
    channelId: optional(text),
    start: i64,
    end: optional(i64),
    cover: optional(bytes),
    coverRemoved: bool,
    known: optional(EventItemView), // the event before the user edited it: shows what others have changed since
  },
  text,
)
/** With `fresh`, a stored list isn't enough. The core in this repository always has the newest one. */
export const scheduledEvents = asyncOperation(245, { communityId: text, fresh: bool }, list(EventItemView))
export const setEventInterest = asyncOperation(270, { communityId: text, eventId: text, meInterested: bool }, nothing)
