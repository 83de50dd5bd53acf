import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { emptyOf } from '../../src/core_bridge/wire'
import { heldBytes } from '../../tests/held_bytes'
import { newOpenChannelId, randomId } from '../model/ids'
import { channelScope } from '../model/kind'
import { blocked, channel, message, newChannel } from '../model/rows'
import { openDatabase } from './database'
import { mostMissing, Rows } from './rows'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-rows-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a large channel can’t be found after it was erased, and its rows are deleted in parts, also after a restart', () => {
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const [communityId, channelId] = [randomId(), newOpenChannelId()]
  const scope = channelScope(communityId, channelId)
  rows.put(scope, channel, channelId, newChannel)
  for (let i = 0; i < 5000; i++) rows.put(scope, message, randomId(), emptyOf(message.codec))
  rows.erase(scope)
  expect(rows.channelScopes(communityId)).toEqual([])
  expect(rows.list(scope, message)).toEqual([])
  const countRows = () => database.prepare<[], number>('SELECT count(*) FROM rows').pluck().get()
  expect(countRows()).toBeGreaterThan(1000)
  // a new channel with the same id begins empty
  rows.put(scope, channel, channelId, newChannel)
  const later = new Rows(database)
  for (let parts = 0; later.eraseMore(); parts++) expect(parts).toBeLessThan(10)
  expect(countRows()).toBe(1)
  database.close()
})

test('an account doesn’t keep more deleted rows than its pages may lack', () => {
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const accountId = randomId()
  rows.put(accountId, blocked, 'kept', {})
  database.transaction(() => {
    for (let i = 0; i < 30_000; i++) {
      rows.put(accountId, blocked, `${i}`, {})
      rows.remove(accountId, blocked, `${i}`)
    }
  })()
  const stored = rows.changedAfter(accountId, 0, Number.POSITIVE_INFINITY).rows
  expect(stored.length).toBeLessThan(2.5 * mostMissing)
  expect(stored.slice(-mostMissing).map(({ id }) => id)).toEqual(
    Array.from({ length: mostMissing }, (_, i) => `${i + 20_000}`),
  )
  expect(rows.list(accountId, blocked)).toEqual([['kept', {}]])
  database.close()
})

test('whoever asks for thousands of different changes, while nothing happens, doesn’t fill the memory', () => {
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const scope = channelScope(randomId(), randomId())
  const large = { ...emptyOf(message.codec), box: new Uint8Array(60_000) }
  for (let i = 0; i < 8; i++) rows.put(scope, message, randomId(), large)
  const before = heldBytes()
  for (let size = 1_000_000; size < 1_000_300; size++) expect(rows.changedAfter(scope, 0, size).rows).toHaveLength(8)
  expect(heldBytes() - before).toBeLessThan(50_000_000)
  database.close()
})
