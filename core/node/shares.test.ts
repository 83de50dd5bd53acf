import { expect, test } from 'vitest'
import { type Holder, Shares } from './shares'

/** Gives each holder a share of the size named, and returns the names of those that were taken back. */
const taking = (shares: Shares, things: readonly (Holder & { readonly name: string; readonly size: number })[]) => {
  const back: string[] = []
  for (const { name, size, ...holder } of things) shares.share(holder, () => back.push(name)).resize(size)
  return back
}

test('if there is too little for all, shares are taken from the account with the most at the address with the most', () => {
  const flood = Array.from({ length: 6 }, (_, i) => ({ from: 'school', accountId: 'eve', name: `eve ${i}`, size: 10 }))
  const back = taking(new Shares({ whole: 100 }), [
    { from: 'home', accountId: 'ben', name: 'ben', size: 45 },
    { from: 'school', accountId: 'anna', name: 'anna', size: 5 },
    ...flood,
    { from: 'school', accountId: 'cleo', name: 'cleo', size: 25 },
  ])
  expect(back).toEqual(['eve 0', 'eve 1', 'eve 2', 'eve 3'])
})

test('nobody gets more than one share allows, even if there is room, and a share that was taken back can grow again', () => {
  const shares = new Shares({ whole: 100, each: 20, uncountedUpTo: 1 })
  const back: string[] = []
  const share = (name: string, from = 'home') => shares.share({ from }, () => back.push(name))
  const [first, second] = [share('first'), share('second')]
  expect([first.resize(12), second.resize(8), first.resize(13)]).toEqual([true, true, false])
  expect(back).toEqual(['first'])
  expect([first.resize(1), second.resize(20), first.resize(2)]).toEqual([true, true, true])
  expect(back).toEqual(['first', 'second'])
  first.passTo({ from: 'home', accountId: 'anna' })
  expect(second.resize(20)).toBe(true)
  expect(shares.size).toBe(22)
  for (const one of [first, second]) one.resize(0)
  expect(shares.size).toBe(0)
})
