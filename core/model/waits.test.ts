/*
 * Checks how the waiting time at the end of a refusal is written, read back and shortened by the
 * time that has passed.
 */
import { expect, test } from 'vitest'
import { durationText, updatedRefusal } from './waits'

const refusal = (ms: number) => `slow mode is on; you can send again in ${durationText(ms)}`

// Durations are rounded up: 170,000 ms are left of 300,000 after 130,000, which is 2.8 and so 3
// minutes.
test.each([
  ['at once', 299_000, 0, 'slow mode is on; you can send again in 5 minutes'],
  ['later', 300_000, 130_000, 'slow mode is on; you can send again in 3 minutes'],
  ['shortly before', 300_000, 299_500, 'slow mode is on; you can send again in 1 second'],
  ['when it is over', 300_000, 300_000, 'You can send it again now.'],
])('a refusal says how long to wait %s', (_when, wait, passed, said) => {
  expect(updatedRefusal(refusal(wait), passed)).toBe(said)
})

test('a refusal that names no time stays as it is', () => {
  expect(updatedRefusal('message too long (at most 4000 characters)', 1e9)).toBe(
    'message too long (at most 4000 characters)',
  )
})
