/*
 * Plays series of answer times to a `LineQuality` on a fake clock, and checks both of its verdicts
 * after the last answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LineQuality } from './line_quality'

beforeEach(() => vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] }))
afterEach(() => vi.useRealTimers())

/**
 * The first answer makes 160 ms the quickest, so anything above 260 ms is late. That holds from
 * the second answer, arriving at 490 ms, to the last at 2710 ms: 2220 ms, more than the 1500 that
 * make a line narrow.
 */
const busy = [160, 290, 310, 300, 330, 350, 340, 320, 300, 310, 330, 320, 310]
const lost = undefined

/** One question is asked every 200 ms. The numbers say how long each answer takes. */
test.each<[string, readonly (number | undefined)[], { isLossy: boolean; isNarrow: boolean }]>([
  ['good', [160, 170, 165, 160], { isLossy: false, isNarrow: false }],
  ['losing packets', [160, 170, lost, 165, 160], { isLossy: true, isNarrow: false }],
  ['narrow', busy, { isLossy: false, isNarrow: true }],
  ['narrow, dropping what finds no room', [...busy, lost, lost, 330, 340], { isLossy: false, isNarrow: true }],
  ['good again after a hold-up', [...busy.slice(0, 6), 165], { isLossy: false, isNarrow: false }],
  ['back after an interruption', [160, ...Array(20).fill(lost), 320], { isLossy: false, isNarrow: false }],
])('a line that is %s', (_, answers, expected) => {
  const quality = new LineQuality()
  for (const tookMs of answers) {
    const question = quality.ask()
    if (tookMs !== undefined) setTimeout(() => quality.answered(question), tookMs)
    vi.advanceTimersByTime(200)
  }
  // Answers may take longer than the 200 ms between questions, so the last ones are still on their
  // way when the loop ends.
  vi.advanceTimersByTime(400)
  expect({ isLossy: quality.isLossy, isNarrow: quality.isNarrow }).toEqual(expected)
})
