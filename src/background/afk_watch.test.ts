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
  AfkWatch.sharing = () => false
  vi.useRealTimers()
})

test.each([
  ['silent and still', { minutes: 10, silentMs: 12 * minute }, true],
  ['heard two minutes ago', { minutes: 10, silentMs: 2 * minute }, false],
  ['typing in another program', { minutes: 10, silentMs: 12 * minute, systemIdleMs: 100 }, false],
  ['where nobody is moved', { minutes: 0, silentMs: 12 * minute }, false],
])('%s for twelve minutes', (_what, { systemIdleMs, ...sitting }: Parameters<typeof check>[0], away) => {
  vi.advanceTimersByTime(12 * minute)
  expect(check({ ...sitting, systemIdleMs })).toBe(away)
  AfkWatch.sharing = () => true
  expect(check({ ...sitting, systemIdleMs })).toBe(false)
})

const check = (sitting: { minutes: number; silentMs: number; systemIdleMs?: number }) =>
  AfkWatch.isIdleLongEnough({ systemIdleMs: undefined, ...sitting })
