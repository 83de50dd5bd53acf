import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Reply } from '../../src/core_bridge/operations'
import { nothing } from '../../src/core_bridge/wire'
import { minuteMs } from '../model/times'
import { openDatabase } from './database'
import { HomeNode } from './home_node'
import { Rates, SlowMode } from './rates'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
})

test('an account that has used too much of the node’s time is refused, and no other one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-rates-'))
  const database = openDatabase(folder)
  const node = new HomeNode(database, 'http://127.0.0.1:1')
  const clock = vi.spyOn(performance, 'now')
  let now = 0
  clock.mockImplementation(() => now)
  node.serve({ number: 1, args: nothing, result: nothing }, () => {
    now += 15_000
  })
  const ask = async (accountId: string) => {
    const signedIn = { from: '', accountId, deviceId: '' }
    const connection = { from: '', challenge: undefined, feed: undefined, signedIn, close() {} }
    return (await node.ask(1, new Uint8Array(), connection))[0] === Reply.data
  }
  const answered = [await ask('eve'), await ask('eve'), await ask('eve'), await ask('anna')]
  expect(answered).toEqual([true, true, false, true])
  clock.mockRestore()
  database.close()
  rmSync(folder, { recursive: true })
})

test.each([
  ['a minute later', minuteMs],
  ['when the clock was put back by an hour', -60 * minuteMs],
])('limits and slow mode end %s', (_when, change) => {
  const rates = new Rates(true)
  const slowMode = new SlowMode()
  const ask = () => rates.demand('anna asks', 2, minuteMs, 'too many keys')
  ask()
  ask()
  expect(ask).toThrow('too many keys')
  expect(slowMode.trySending('anna', 'first', minuteMs)).toBe(0)
  expect(slowMode.trySending('anna', 'first', minuteMs)).toBe(0)
  expect(slowMode.trySending('anna', 'second', minuteMs)).toBe(minuteMs)
  vi.setSystemTime(Date.now() + change)
  expect(ask).not.toThrow()
  expect(slowMode.trySending('anna', 'second', minuteMs)).toBe(0)
})
