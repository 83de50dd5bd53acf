import { expect, test, vi } from 'vitest'
import { Stream } from '../protocol/media'
import { Intakes } from './intake'

test('somebody who shares a screen sends no more than others can be passed on', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const intakes = new Intakes()
  const box = new Uint8Array(2_000_000)
  let number = 0
  const taken = () => Array.from({ length: 100 }, () => intakes.takes({ stream: Stream.screen, number: ++number, box }))
  expect(taken().filter(Boolean)).toHaveLength(10)
  vi.advanceTimersByTime(1000)
  expect(taken().filter(Boolean)).toHaveLength(10)
  vi.useRealTimers()
})
