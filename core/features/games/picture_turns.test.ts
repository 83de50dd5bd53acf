/*
 * Runs three minutes of picture sending on a simulated clock, with one account asking for far more
 * than another, and checks the pace and the fairness of the turns.
 */
import { expect, test, vi } from 'vitest'
import { PictureTurns, SendingShare } from './picture_turns'

const part = 64 * 1024
const perMinute = (mebibytes: number) => (mebibytes * 1024 ** 2) / part

test('a manipulated page that asks for many pictures can’t block moves or the pictures of others', () => {
  // Has to come before `SendingShare` is created, which reads the clock at once.
  vi.useFakeTimers({ toFake: ['performance'] })
  const share = new SendingShare()
  const turns = new PictureTurns<string>(share)
  const sent: { readonly to: string; readonly at: number }[] = []
  while (performance.now() < 180_000) {
    for (let number = 0; number < 20; number++) turns.ask('liar', { visitor: `liar ${number}`, picture: 'a', part: 0 })
    turns.ask('ben', { visitor: 'ben', picture: 'a', part: sent.length })
    if (turns.waitMs === 0) {
      sent.push({ to: turns.next().visitor, at: performance.now() })
      // Rounded up so that the debt is paid after one step: a part of 64 KiB takes about 39.06 ms,
      // so the clock moves by 40.
      share.spend(part)
    } else vi.advanceTimersByTime(Math.ceil(turns.waitMs))
  }
  vi.useRealTimers()
  // Near the end no later part is found, and -1 gives a negative count that `Math.max` passes
  // over.
  const within = sent.map(({ at }, first) => sent.findIndex((other) => other.at > at + 60_000) - first)
  expect(Math.max(...within)).toBeLessThan(perMinute(200))
  expect(sent.length).toBeGreaterThan(perMinute(350))
  expect(sent.filter(({ to }) => to === 'ben').length).toBeGreaterThan(sent.length * 0.49)
})
