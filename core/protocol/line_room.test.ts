/*
 * Simulates a line of fixed speed and delay on a fake clock, to check that `LineRoom` keeps waits
 * short without holding back a fast line.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LineRoom } from './line_room'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Sends a picture every 40 ms if there is room, for ten seconds. Returns how many, and how long the last ones took. */
const sendPictures = (bytes: number, bytesAMs: number, roundTripMs: number) => {
  const room = new LineRoom()
  const took: number[] = []
  let freeAt = performance.now()
  const send = (size: number) => {
    const sentAt = performance.now()
    const number = room.add(size)
    // Pieces queue: 4000 bytes at 37.5 a millisecond occupy the line for about 107 ms, longer than
    // the 40 between pictures.
    freeAt = Math.max(freeAt, sentAt) + size / bytesAMs
    setTimeout(
      () => {
        took.push(performance.now() - sentAt)
        room.confirm(number)
      },
      freeAt - sentAt + roundTripMs,
    )
  }
  // An empty piece takes just the round trip, which gives the room its quickest time before the
  // first picture.
  send(0)
  vi.advanceTimersByTime(roundTripMs)
  for (let i = 0; i < 250; i++) {
    if (!room.isFull) send(bytes)
    vi.advanceTimersByTime(40)
  }
  // Pieces still unconfirmed are left out.
  return { count: took.length, longestMs: Math.max(...took.slice(-10)) }
}

test('a slow line is never full for long, and a fast one takes every picture', () => {
  const slow = sendPictures(4000, 37.5, 60)
  expect(slow.count).toBeGreaterThan(40)
  expect(slow.longestMs).toBeLessThan(300)
  expect(sendPictures(10_000, 1000, 150).count).toBeGreaterThan(230)
})
