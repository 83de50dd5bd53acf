/*
 * Checks both decisions about neighbouring messages together, because a new day must also end a
 * group. Each row gives the previous message, the next one and the two expected answers.
 */
import { expect, test } from 'vitest'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { continuesGroup, isNewDay } from './message_groups'

/**
 * A time without a zone is read as local time, as is getDate in the tested code, so the midnight
 * case holds in every time zone.
 */
const at = (time: string, fields: Partial<core.LineView> = {}) =>
  make(core.LineView, { authorId: 'ada', sentAt: new Date(`2026-05-${time}`).getTime(), ...fields })

/**
 * Its content doesn't matter: any quote starts a new group.
 */
const reply = make(core.ReplyView, {})

// Exactly seven minutes still continue a group, and one millisecond more doesn't. May 1 and June 1
// have the same day of the month, so only their distance of 31 days makes that a new day.
test.each([
  ['seven minutes later', at('01T09:00:00'), at('01T09:07:00'), true, false],
  ['more than seven minutes later', at('01T09:00:00'), at('01T09:07:00.001'), false, false],
  ['somebody else', at('01T09:00:00'), at('01T09:00:01', { authorId: 'bob' }), false, false],
  ['written elsewhere', at('01T09:00:00'), at('01T09:00:01', { fromFollowedChannel: true }), false, false],
  ['a reply with a quote', at('01T09:00:00'), at('01T09:00:01', { reply }), false, false],
  ['over midnight', at('01T23:59:00'), at('02T00:01:00'), false, true],
  [
    'a month later',
    at('01T09:00:00'),
    make(core.LineView, { sentAt: new Date('2026-06-01T09:00:00').getTime() }),
    false,
    true,
  ],
  ['the first message', undefined, at('01T09:00:00'), false, true],
])('%s', (_case, previous, line, continues, newDay) => {
  expect([continuesGroup(previous, line), isNewDay(previous, line)]).toEqual([continues, newDay])
})
