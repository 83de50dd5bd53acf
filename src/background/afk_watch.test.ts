/*
 * Checks when a person counts as inactive, with a fake clock and a replaced `setIdle`, so that no
 * core is needed. Input is simulated by `IdleWatch.touch`, after which the clock moves on twelve
 * minutes; silence and the idle time of the system are passed in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AfkWatch } from './afk_watch'
import { IdleWatch } from './idle_watch'

const minute = 60_000

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(IdleWatch, 'setIdle').mockResolvedValue()
  IdleWatch.touch()
})

afterEach(() => {
  IdleWatch.stop()
  // `sharing` belongs to the shared object, so a test that leaves it true would make nobody
  // inactive in the next one.
  AfkWatch.sharing = () => false
  vi.useRealTimers()
})

// The shortest of the times decides: in the third row 100 ms of system idleness outweigh twelve
// minutes of silence.
test.each([
  ['is inactive if they were silent too', { minutes: 10, silentMs: 12 * minute }, true],
  ['isn’t inactive if they spoke two minutes ago', { minutes: 10, silentMs: 2 * minute }, false],
  ['isn’t inactive if they type in another program', { minutes: 10, silentMs: 12 * minute, systemIdleMs: 100 }, false],
  ['stays where the community moves nobody', { minutes: 0, silentMs: 12 * minute }, false],
])('a person without input for twelve minutes %s', (_what, inactivity: Parameters<typeof check>[0], isInactive) => {
  vi.advanceTimersByTime(12 * minute)
  expect(check(inactivity)).toBe(isInactive)
  AfkWatch.sharing = () => true
  expect(check(inactivity)).toBe(false)
})

const check = (inactivity: { minutes: number; silentMs: number; systemIdleMs?: number }) =>
  AfkWatch.isIdleLongEnough({ systemIdleMs: undefined, ...inactivity })
