import { expect, test } from 'vitest'
import { Fetched } from './fetched'

/** A core whose answers the test gives one by one, in any order. */
const slowCore = () => {
  const questions: { answer: (value: string) => void; fail: (error: Error) => void }[] = []
  const fetched = new Fetched(() => new Promise<string>((answer, fail) => questions.push({ answer, fail })))
  return { fetched, questions }
}

test('only the last question counts, in whatever order answers and failures come', async () => {
  const { fetched, questions } = slowCore()
  const loads = [fetched.load(), fetched.load(), fetched.load()]
  questions[0]?.answer('first')
  questions[1]?.fail(new Error('too busy'))
  expect(await Promise.all(loads.slice(0, 2))).toEqual([undefined, undefined])
  expect(fetched).toMatchObject({ value: undefined, waiting: true, error: undefined })
  questions[2]?.answer('last')
  expect(await loads[2]).toBe('last')
  expect(fetched).toMatchObject({ value: 'last', waiting: false })
})

test('a refreshed answer stays when the core is silent, and an older one never replaces a newer one', async () => {
  const { fetched, questions } = slowCore()
  const refreshes = [fetched.refresh(), fetched.refresh(), fetched.refresh()]
  questions[1]?.answer('second')
  await refreshes[1]
  expect(fetched.value).toBe('second')
  questions[0]?.answer('first')
  questions[2]?.fail(new Error('no connection'))
  await Promise.all(refreshes)
  expect(fetched).toMatchObject({ value: 'second', waiting: false, error: undefined })
})
