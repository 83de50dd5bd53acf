import { expect, test } from 'vitest'
import { Fetched } from './fetched'

/** A core whose answers the test gives one by one, in any order. */
const slowCore = () => {
  const requests: { answer: (value: string) => void; fail: (error: Error) => void }[] = []
  const fetched = new Fetched(() => new Promise<string>((answer, fail) => requests.push({ answer, fail })))
  return { fetched, requests }
}

test('only the answer to the last request counts, in whatever order answers and failures come', async () => {
  const { fetched, requests } = slowCore()
  const loads = [fetched.load(), fetched.load(), fetched.load()]
  requests[0]?.answer('first')
  requests[1]?.fail(new Error('too busy'))
  expect(await Promise.all(loads.slice(0, 2))).toEqual([undefined, undefined])
  expect(fetched).toMatchObject({ value: undefined, waiting: true, error: undefined })
  requests[2]?.answer('last')
  expect(await loads[2]).toBe('last')
  expect(fetched).toMatchObject({ value: 'last', waiting: false })
})

test('the last answer stays if a refresh fails, and an older one never replaces a newer one', async () => {
  const { fetched, requests } = slowCore()
  const refreshes = [fetched.refresh(), fetched.refresh(), fetched.refresh()]
  requests[1]?.answer('second')
  await refreshes[1]
  expect(fetched.value).toBe('second')
  requests[0]?.answer('first')
  requests[2]?.fail(new Error('no connection'))
  await Promise.all(refreshes)
  expect(fetched).toMatchObject({ value: 'second', waiting: false, error: undefined })
})
