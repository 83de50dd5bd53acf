/*
 * Checks which timer events fall between two clock times on one fixed UTC day, reading real rules
 * whose daily trigger appears twice, so each expected single 09:00 also proves that duplicates
 * merge.
 */
import { expect, test } from 'vitest'
import { dueTimers } from './due_timers'
import { readRules } from './language/flow'

const { flow } = readRules(`name "Bot"
about ""
every day at 09:00 UTC
every 240 minutes
every day at 09:00 UTC`)

const at = (time: string) => Date.parse(`2026-05-04T${time}Z`)

test('when the clock was put back, repeated triggers go on, and no time of day comes twice', () => {
  const due = (since: string, now: string) => (flow ? dueTimers(flow, at(since), at(now), at('09:10:00')) : [])
  expect(due('08:59:50', '09:00:05')).toEqual([])
  expect(due('07:59:50', '08:00:05')).toMatchObject([{ kind: 'every' }])
})

// The 240-minute trigger falls on 08:00. At 09:59 it is 119 minutes late and dropped, while 09:00
// is 59 minutes late and kept; exactly 60 is too late.
test.each([
  ['in the same minute', '08:59:50', '09:00:05', ['09:00']],
  ['not before their time', '08:00:00', '08:00:10', []],
  ['repeatedly', '07:59:00', '08:00:00', ['every']],
  ['up to an hour late', '07:00:00', '09:59:00', ['09:00']],
  ['not more than an hour late', '07:00:00', '10:00:00', []],
])('timers are due %s', (_when, since, now, due) => {
  const events = flow ? dueTimers(flow, at(since), at(now)) : []
  expect(events.map(({ kind, text }) => text || kind).sort()).toEqual([...due].sort())
})
