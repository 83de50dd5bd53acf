/** Dates and times as texts, in the person's language and the device's time zone. */
import type { L } from './gen/l'
import { tr } from './locales'

const forms = {
  time: { hour: 'numeric', minute: 'numeric' },
  fullDate: { weekday: 'long', year: 'numeric', month: 'long', day: 'numeric' },
  mediumDate: { year: 'numeric', month: 'short', day: 'numeric' },
  dayOfThisYear: { month: 'short', day: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>

const formatters = new Map<string, Intl.DateTimeFormat>()

const format = (form: keyof typeof forms, at: Date, l: L) => {
  // a new formatter for each time zone, since people travel and a formatter keeps the one it was made in
  const key = `${form} ${l.localeName} ${new Date().getTimezoneOffset()}`
  // dates use this calendar in all languages, as the fields do in which people type them; that of Thai would be another one
  const options = { ...forms[form], calendar: 'gregory' }
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat([l.languageTag, 'en'], options)
  formatters.set(key, formatter)
  return formatter.format(at)
}

const joinDateAndTime = (l: L, dateText: string, timeText: string) => l.eventDateAtTime({ dateText, timeText })

export const formatTime = (at: number, l = tr) => format('time', new Date(at), l)

/** Such as "Friday, March 6, 2026". */
export const formatDate = (at: number, l = tr) => format('fullDate', new Date(at), l)

/** Such as "Mar 6, 2026". */
export const formatMediumDate = (at: number, l = tr) => format('mediumDate', new Date(at), l)

export const formatDateTime = (at: number, l = tr) => joinDateAndTime(l, formatDate(at, l), formatTime(at, l))

const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString()

/** The end of something: only the time if it is on the same day as `from`, else also the date. */
export const formatEnd = (end: number, l = tr, from = Date.now()) =>
  isSameDay(new Date(from), new Date(end)) ? formatTime(end, l) : formatDateTime(end, l)

/** Not 24 hours earlier: a day may have 23 or 25. */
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

/** Such as "Today at 14:05", "Yesterday at 9:30" or "Jan 5 at 9:05". */
export const whenTextFor = (l: L, at: number, now = new Date()) => recentText(l, at, now) ?? dayText(l, at, now)

/**
 * The same for the middle of a sentence: "today at 14:05". Only "today" and "yesterday" lose their capital, names of months
 * keep it.
 */
export const whenWithinText = (l: L, at: number, now = new Date()) =>
  recentText(l, at, now)?.replace(/^./u, (first) => first.toLocaleLowerCase(l.languageTag)) ?? dayText(l, at, now)

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** A length of time, such as "1:05" or "75:00". A started second counts as a whole one. */
export const formatDuration = (milliseconds: number) => {
  const seconds = Math.ceil(milliseconds / 1000)
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`
}

/** A position in a sound, such as "1:05". Only whole seconds count. */
export const formatMinSec = (milliseconds: number) => formatDuration(Math.floor(milliseconds / 1000) * 1000)

/** The duration of something that is still going on: "1:05", from one hour on "1:00:05". */
export const formatLiveTime = (milliseconds: number) => {
  const seconds = Math.floor(milliseconds / 1000)
  const minutes = Math.floor(seconds / 60)
  const rest = twoDigits(seconds % 60)
  if (minutes < 60) return `${minutes}:${rest}`
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${rest}`
}

/** Such as "30 seconds", "5 minutes" or "2 hours". */
export const durationText = (seconds: number, l = tr) => {
  if (seconds < 60) return l.unitSeconds(seconds)
  return seconds < 3600 ? l.unitMinutes(Math.floor(seconds / 60)) : l.unitHours(Math.floor(seconds / 3600))
}
