import { setImmediate as letOthersRun } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Turns } from './turns'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance'] })
})
afterEach(() => {
  vi.useRealTimers()
})

const [home, elsewhere] = [{ from: '192.0.2.1' }, { from: '198.51.100.7' }]
const uses = (turns: Turns, who: { readonly from: string }, ms: number) =>
  turns.spend(who, () => vi.advanceTimersByTime(ms))

test('who has used much comes later, even if others had their turns since', () => {
  const turns = new Turns()
  uses(turns, elsewhere, 40)
  vi.advanceTimersByTime(20_000)
  uses(turns, home, 5)
  expect(turns.inOrder([{ who: elsewhere }, { who: home }])).toEqual([{ who: home }, { who: elsewhere }])
})

test('while many addresses keep the node busy, nobody goes ahead of the line', () => {
  const turns = new Turns()
  expect(turns.wait(home)).toBeUndefined()
  for (let i = 0; i < 40; i++) uses(turns, { from: `203.0.113.${i}` }, 25)
  expect(turns.wait({ from: '203.0.113.99' })).toBeDefined()
})

test('expensive requests are answered a few at a time, also if their address has sent thousands of cheap ones before', async () => {
  const turns = new Turns()
  for (let i = 0; i < 10_000; i++) uses(turns, home, 0.01)
  let answered = 0
  const asked = Array.from({ length: 50 }, async () => {
    await turns.wait(home)
    uses(turns, home, 10)
    answered++
  })
  while (answered === 0) await letOthersRun()
  expect(answered).toBe(1)
  await Promise.all(asked)
})
