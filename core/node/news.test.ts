import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as letOthersRun } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { decodeReply } from '../../src/core_bridge/operations'
import { decode, emptyOf, encode } from '../../src/core_bridge/wire'
import { about, member, membership, noAbout } from '../model/rows'
import { news } from '../protocol/node_operations'
import type { Connection } from './connection'
import { openDatabase } from './database'
import { HomeNode } from './home_node'

let folder: string
let node: HomeNode

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-news-'))
  node = new HomeNode(openDatabase(folder), 'http://127.0.0.1:1')
  await node.changes.make(() => name('Garden'))
})
// the database stays open, because the node still tells others a moment later who has connected
afterEach(() => rmSync(folder, { recursive: true }))

const name = (name: string) => node.rows.put('garden', about, 'garden', { ...noAbout, name })

/** Makes somebody a member, and returns the first news that their page gets. */
const begin = async (accountId: string) => {
  await node.changes.make(() => {
    node.rows.put('garden', member, accountId, emptyOf(member.codec))
    node.rows.put(accountId, membership, 'garden', { code: '' })
  })
  const signedIn = { accountId, deviceId: accountId, from: accountId }
  const page: Connection = { from: accountId, challenge: undefined, signedIn, feed: undefined, close() {} }
  node.signedIn.add(page)
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [] }
  const reply = await node.table.answer(news.number, encode(news.args, { start }), page)
  return decodeReply({ result: news.result, canFail: true }, reply)
}

test('when many pages connect together each gets everything, and other requests are handled in between', async () => {
  let answered = 0
  const pages = Array.from({ length: 50 }, async (_, i) => {
    const { scopes } = await begin(`person${i}`)
    answered++
    return scopes.find(({ scope }) => scope === 'garden')?.rows.length
  })
  while (answered === 0) await letOthersRun()
  expect(answered).toBeLessThan(5)
  // the community itself and its 50 members
  expect(await Promise.all(pages)).toEqual(pages.map(() => 51))
})

test('a page that connects gets the present rows, not those cached for others or of an undone change', async () => {
  const namesSent = async (accountId: string) => {
    const { scopes } = await begin(accountId)
    const rows = scopes.find(({ scope }) => scope === 'garden')?.rows ?? []
    return rows.flatMap(({ kind, value }) => (kind === about.number && value ? decode(about.codec, value).name : []))
  }
  expect(await namesSent('anna')).toEqual(['Garden'])
  await node.changes.make(() => name('Orchard'))
  expect(await namesSent('ben')).toEqual(['Orchard'])
  const refused = node.changes.make(() => {
    name('Desert')
    node.rows.settings('garden')
    throw new Error('not so')
  })
  await expect(refused).rejects.toThrow('not so')
  expect(await namesSent('carl')).toEqual(['Orchard'])
})
