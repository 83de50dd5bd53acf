import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { minuteMs } from '../model/times'
import { Rates, SlowMode } from './rates'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['a minute later', minuteMs],
  ['when the clock was put back by an hour', -60 * minuteMs],
])('whoever did too much goes on %s', (_when, change) => {
  const rates = new Rates(true)
  const slowMode = new SlowMode()
  const ask = () => rates.demand('anna asks', 2, minuteMs, 'too many keys')
  ask()
  ask()
  expect(ask).toThrow('too many keys')
  expect(slowMode.take('anna', 'first', minuteMs)).toBe(0)
  expect(slowMode.take('anna', 'first', minuteMs)).toBe(0)
  expect(slowMode.take('anna', 'second', minuteMs)).toBe(minuteMs)
  vi.setSystemTime(Date.now() + change)
  expect(ask).not.toThrow()
  expect(slowMode.take('anna', 'second', minuteMs)).toBe(0)
})
