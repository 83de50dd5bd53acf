/*
 * Fake timers drive an `Owner` through timers, listeners and clean-up functions, started before
 * and after `dispose`, so that each test decides how much time passes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Owner } from './owner'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('everything ends with its owner, also what is started after its end', () => {
  const owner = new Owner()
  const target = new EventTarget()
  const heard: string[] = []
  const begin = (when: string) => {
    owner.after(10, () => heard.push(`${when} after`))
    owner.every(10, () => heard.push(`${when} every`))
    owner.listen(target, 'change', () => heard.push(`${when} listen`))
    owner.own(() => heard.push(`${when} ended`))
  }
  begin('early')
  vi.advanceTimersByTime(10)
  target.dispatchEvent(new Event('change'))
  // `splice(0)` empties the list, so the last check sees only what `dispose` and the late start
  // add.
  expect(heard.splice(0)).toEqual(['early after', 'early every', 'early listen'])
  owner.dispose()
  begin('late')
  owner.dispose()
  vi.advanceTimersByTime(100)
  target.dispatchEvent(new Event('change'))
  expect(heard).toEqual(['early ended', 'late ended'])
})

test('an error in a timer stops neither that timer nor anything else', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const owner = new Owner()
  owner.every(10, () => {
    throw new Error('at once')
  })
  owner.after(10, () => Promise.reject(new Error('later')))
  await vi.advanceTimersByTimeAsync(20)
  owner.dispose()
  // The interval throws at 10 and at 20 ms, and the timeout rejects once at 10 ms: three errors.
  expect(told).toHaveBeenCalledTimes(3)
  told.mockRestore()
})
