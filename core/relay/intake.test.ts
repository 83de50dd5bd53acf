/*
 * Checks the limit per second with a clock that moves only when told to.
 */
import { expect, test, vi } from 'vitest'
import { Stream } from '../protocol/media'
import { StreamLimits } from './intake'

test('the relay accepts only a certain number of bytes per second of a shared screen', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const intakes = new StreamLimits()
  const box = new Uint8Array(2_000_000)
  let number = 0
  const taken = () => Array.from({ length: 100 }, () => intakes.takes({ stream: Stream.screen, number: ++number, box }))
  // Ten boxes make 20,000,000 bytes. Every packet has a new number, so none is refused as a
  // repetition.
  expect(taken().filter(Boolean)).toHaveLength(10)
  vi.advanceTimersByTime(1000)
  expect(taken().filter(Boolean)).toHaveLength(10)
  vi.useRealTimers()
})
