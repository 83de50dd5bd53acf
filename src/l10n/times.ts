/** Dates and times as texts, in the person's language and the device's time zone. */
import type { L } from './gen/l'
import { tr } from './locales'

const forms = {
  time: { hour: 'numeric', minute: 'numeric' },
  fullDate: { weekday: 'long', year: 'numeric', month: 'long', day: 'numeric' },
  mediumDate: { year: 'numeric', month: 'short', day: 'numeric' },
  dayOfThisYear: { month: 'short', day: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>

const made = new Map<string, Intl.DateTimeFormat>()

const format = (form: keyof typeof forms, at: Date, l: L) => {
  // a format keeps the time zone that it was made in, and people travel
  const key = `${form} ${l.localeName} ${new Date().getTimezoneOffset()}`
  // years count as where dates are typed: Thai has others of its own
  const options = { ...forms[form], calendar: 'gregory' }
  const format = made.get(key) ?? new Intl.DateTimeFormat([l.languageTag, 'en'], options)
  made.set(key, format)
  return format.format(at)
}

const joinDateAndTime = (l: L, dateText: string, timeText: string) => l.eventDateAtTime({ dateText, timeText })

export const formatTime = (at: number, l = tr) => format('time', new Date(at), l)

/** The date with its weekday. */
export const formatDate = (at: number, l = tr) => format('fullDate', new Date(at), l)

/** A day, without more. */
export const formatMediumDate = (at: number, l = tr) => format('mediumDate', new Date(at), l)

export const formatDateTime = (at: number, l = tr) => joinDateAndTime(l, formatDate(at, l), formatTime(at, l))

const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString()

/** When something ends: the time alone on the day of `from`, else with its date. */
export const formatEnd = (end: number, l = tr, from = Date.now()) =>
  isSameDay(new Date(from), new Date(end)) ? formatTime(end, l) : formatDateTime(end, l)

/** A day may have 23 or 25 hours. */
const dayBefore = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate() - 1)

const recentText = (l: L, at: number, now: Date) => {
  const then = new Date(at)
  if (isSameDay(then, now)) return l.timeToday(formatTime(at, l))
  if (isSameDay(then, dayBefore(now))) return l.timeYesterday(formatTime(at, l))
}

const dayText = (l: L, at: number, now: Date) => {
  const then = new Date(at)
  const form = then.getFullYear() === now.getFullYear() ? 'dayOfThisYear' : 'mediumDate'
  return joinDateAndTime(l, format(form, then, l), formatTime(at, l))
}

/** "Today at 14:05", "Yesterday at 9:30", else the day with the time. */
export const whenTextFor = (l: L, at: number, now = new Date()) => recentText(l, at, now) ?? dayText(l, at, now)

/** The same within a sentence: "today at 14:05". Months keep the capitals that their language gives them. */
export const whenWithinText = (l: L, at: number, now = new Date()) =>
  recentText(l, at, now)?.replace(/^./u, (first) => first.toLocaleLowerCase(l.languageTag)) ?? dayText(l, at, now)

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** "1:05"; a part of a second counts as a whole one, and there are no hours. */
export const formatAudioLength = (milliseconds: number) => {
  const seconds = Math.ceil(milliseconds / 1000)
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`
}

/** A position in a sound: only seconds that have passed count. */
export const formatMinSec = (milliseconds: number) => formatAudioLength(Math.floor(milliseconds / 1000) * 1000)

/** How long something lasts that is going on: "1:05", and once there are hours "1:00:05". */
export const formatLiveTime = (milliseconds: number) => {
  const seconds = Math.floor(milliseconds / 1000)
  const minutes = Math.floor(seconds / 60)
  const rest = twoDigits(seconds % 60)
  if (minutes < 60) return `${minutes}:${rest}`
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${rest}`
}

/** A number of seconds in its largest whole unit. */
export const durationText = (seconds: number, l = tr) => {
  if (seconds < 60) return l.unitSeconds(seconds)
  return seconds < 3600 ? l.unitMinutes(Math.floor(seconds / 60)) : l.unitHours(Math.floor(seconds / 3600))
}
