/*
 * Checks how signals are refused when a node repeats them, and how seldom a device is asked that
 * shows a new page each time.
 */
import { expect, test, vi } from 'vitest'
import { Moments } from './moments'

test('an invisible person’s page, which asks nobody, acts on no signal twice, in whatever order a node repeats them', () => {
  const moments = new Moments()
  const heard: string[] = []
  const hear = (page: string, at: number) =>
    moments.hear('phone', { scope: 'choir', moment: { page, at }, act: () => heard.push(`${page} ${at}`) }, false)
  for (let i = 0; i < 2; i++) {
    hear('yesterday', 5)
    // Accepted although 3 is less than 5, because the last moment is kept for each page
    // separately.
    hear('today', 3)
  }
  expect(heard).toEqual(['yesterday 5', 'today 3'])
})

test.each([true, false])(
  'a device that claims with each signal to have just been opened is asked less and less (answers: %s)',
  (answers) => {
    // The age of a question is measured by `Date`, the pauses by `performance`, so both have to
    // advance together.
    vi.useFakeTimers({ toFake: ['Date', 'performance'] })
    const moments = new Moments()
    const asked: number[] = []
    for (let second = 0; second < 600; second++) {
      const moment = { page: `page ${second}`, at: second }
      const question = moments.hear('phone', { scope: 'choir', moment, act: () => {} }, true)
      if (question) asked.push(second)
      if (question && answers) moments.answered('phone', question, moment)
      vi.advanceTimersByTime(1000)
    }
    vi.useRealTimers()
    // whoever reloads their page a few times is still heard at once
    expect(asked.slice(0, 2)).toEqual([0, 1])
    // Unanswered, a question is sent five times, and 14 questions fit into the 600 seconds: 70 in
    // all.
    expect(asked.length).toBeLessThan(80)
  },
)
