/*
 * Offers a hundred packets at a time to fresh limits and counts how many are taken, first just
 * above the greatest size, then exactly at it.
 */
import { expect, test, vi } from 'vitest'
import { Stream } from '../protocol/media'
import { StreamLimits } from './stream_limits'

test.each([
  ['a voice', Stream.voice, 500, 54],
  ['a shared screen', Stream.screen, 2_000_000, 10],
])('the relay accepts only a certain number of bytes per second of %s', (_what, stream, size, most) => {
  // The clock stands still until it is advanced, so each hundred falls within one second.
  vi.useFakeTimers({ toFake: ['performance'] })
  const limits = new StreamLimits()
  let number = 0
  const taken = (length: number) =>
    Array.from({ length: 100 }, () => limits.takes({ stream, number: ++number, box: new Uint8Array(length) }))
  expect(taken(size + 1).filter(Boolean)).toHaveLength(0)
  expect(taken(size).filter(Boolean)).toHaveLength(most)
  vi.advanceTimersByTime(1000)
  expect(taken(size).filter(Boolean)).toHaveLength(most)
  vi.useRealTimers()
})
