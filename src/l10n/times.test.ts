import { expect, test } from 'vitest'
import { loadL } from './locales'
import { formatDuration, whenTextFor, whenWithinText } from './times'

// a time zone with summer time: the 29th of March has 23 hours
process.env.TZ = 'Europe/Berlin'

const now = new Date(2026, 2, 10, 0, 5)

test.each([
  ['en', new Date(2026, 2, 10, 0, 1), 'Today at 12:01 AM'],
  ['en', new Date(2026, 2, 9, 23, 59), 'Yesterday at 11:59 PM'],
  ['en', new Date(2026, 0, 5, 9, 5), 'Jan 5 at 9:05 AM'],
  ['de', new Date(2025, 11, 31, 9, 5), '31. Dez. 2025 um 09:05'],
  ['en_GB', new Date(2026, 0, 5, 15, 5), '5 Jan at 15:05'],
  ['th', new Date(2025, 11, 31, 9, 5), '31 ธ.ค. 2025 เวลา 09:05 น.'],
])('in %s, %s reads "%s"', async (locale, at, text) => {
  const l = await loadL(locale)
  expect(whenTextFor(l, at.getTime(), now).replaceAll('\u202f', ' ')).toBe(text)
})

test.each([
  ['de', new Date(2026, 2, 10, 0, 1), 'heute um 00:01'],
  ['tr', new Date(2026, 2, 10, 0, 1), 'bugün 00:01'],
  ['en', new Date(2026, 0, 5, 9, 5), 'Jan 5 at 9:05 AM'],
])('within a sentence in %s, %s reads "%s"', async (locale, at, text) => {
  const l = await loadL(locale)
  expect(whenWithinText(l, at.getTime(), now).replaceAll('\u202f', ' ')).toBe(text)
})

test('the day before is yesterday, also when the clocks have changed', async () => {
  const l = await loadL('en')
  const spring = [new Date(2026, 2, 29, 0, 30), new Date(2026, 2, 30, 0, 5)] as const
  const autumn = [new Date(2026, 9, 25, 0, 30), new Date(2026, 9, 26, 23, 30)] as const
  for (const [at, now] of [spring, autumn]) {
    expect(whenTextFor(l, at.getTime(), now).replaceAll('\u202f', ' ')).toBe('Yesterday at 12:30 AM')
  }
})

test('a part of a second of sound counts as a whole one', () => {
  const lengths = [0, 1, 1000, 1001, 65_000, 4_500_000].map(formatDuration)
  expect(lengths).toEqual(['0:00', '0:01', '0:01', '0:02', '1:05', '75:00'])
})
