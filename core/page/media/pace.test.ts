/*
 * Plays a made-up clock through the quality steps, so minutes pass at once; each run starts where
 * the last one ended, because `count` measures its periods by the times it gets.
 */
import { expect, test } from 'vitest'
import { AdaptiveQuality } from './pace'

/** Simulates some seconds in which a part of the pictures is left out. */
const run = (pace: AdaptiveQuality, from: number, seconds: number, leftOut: number) => {
  for (let i = 0; i < seconds * 10; i++) pace.count(from + i * 100, i % 10 < leftOut * 10)
  return from + seconds * 1000
}

test('if pictures are left out, they get fewer, then smaller, and recover after half a minute', () => {
  const pace = new AdaptiveQuality({ height: 1080, fps: 30 })
  let now = run(pace, 0, 10, 0.2)
  expect(pace.current).toEqual({ height: 1080, fps: 30 })
  now = run(pace, now, 3, 0.6)
  expect(pace.current).toEqual({ height: 1080, fps: 15 })
  now = run(pace, now, 3, 0.6)
  expect(pace.current).toEqual({ height: 720, fps: 15 })
  now = run(pace, now, 20, 0)
  expect(pace.isReduced).toBe(true)
  // The check at 16 s still covers 11 left out of 20, so a third step down follows. The way back
  // takes three steps, at 46, 76 and 106 s.
  run(pace, now, 100, 0)
  expect(pace.current).toEqual({ height: 1080, fps: 30 })
})
