import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as letOthersRun } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { decodeReply } from '../../src/core_bridge/operations'
import { decode, emptyOf, encode } from '../../src/core_bridge/wire'
import { interestId, ofCommunity } from '../features/events/model'
import { randomId } from '../model/ids'
import { channelScope } from '../model/kind'
import { Profile, toKnownProfile } from '../model/profile'
import { about, channel, member, membership, message, newChannel, noAbout, profile, sealedKey } from '../model/rows'
import { news } from '../protocol/node_operations'
import type { Connection } from './connection'
import { openDatabase } from './database'
import { HomeNode } from './home_node'
import { Rows } from './rows'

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
const begin = async (accountId: string, membersLater = false) => {
  await node.changes.make(() => {
    node.rows.put('garden', member, accountId, emptyOf(member.codec))
    node.rows.put(accountId, membership, 'garden', { code: '' })
  })
  const signedIn = { accountId, deviceId: accountId, from: accountId }
  const page: Connection = { from: accountId, challenge: undefined, signedIn, feed: undefined, close() {} }
  node.signedIn.add(page)
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater }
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

test('a new member of a large community gets their own row first, also if thousands are interested in its events', async () => {
  const signed = { content: encode(Profile, emptyOf(Profile)), signature: new Uint8Array() }
  await node.changes.make(() => {
    for (let i = 0; i < 300; i++) node.rows.put('garden', profile, `person${i}`, toKnownProfile(signed))
    for (let i = 0; i < 5000; i++) node.rows.put('garden', ofCommunity.interest, interestId(randomId(), randomId()), {})
  })
  const { scopes } = await begin('zoe', true)
  const rows = scopes.find(({ scope }) => scope === 'garden')?.rows ?? []
  expect(rows.some(({ kind, id }) => kind === member.number && id === 'zoe')).toBe(true)
  expect(rows.length).toBeLessThan(5000)
})

test('a page that lacks the keys of a long history doesn’t make the node go through all of it', async () => {
  const scope = channelScope('garden', 'roses')
  await node.changes.make(() => {
    const key = {
      ...emptyOf(sealedKey.codec),
      communityId: 'garden',
      boxes: [{ holder: 'eve', box: new Uint8Array() }],
    }
    node.rows.put('eve', sealedKey, 'first', key)
    node.rows.put(scope, channel, 'roses', newChannel)
    for (let i = 0; i < 5000; i++)
      node.rows.put(scope, message, randomId(), emptyOf(message.codec), { sealedWith: 'other' })
  })
  let lookedAt = 0
  const { births } = Rows.prototype
  vi.spyOn(node.rows, 'births').mockImplementation(function* (this: Rows, ...range) {
    for (const one of births.apply(this, range)) {
      lookedAt++
      yield one
    }
  } as Rows['births'])
  const { scopes } = await begin('eve')
  expect(scopes.some((one) => one.scope === scope)).toBe(true)
  // a million would take more than a second, at each start
  expect(lookedAt).toBeLessThan(3000)
})

test('messages that a page asks for one by one come in several answers if they are large', async () => {
  const scope = channelScope('garden', 'roses')
  const births: number[] = []
  await node.changes.make(() => {
    node.rows.put(scope, channel, 'roses', newChannel)
    for (let i = 0; i < 5; i++) {
      node.rows.put(scope, message, randomId(), { ...emptyOf(message.codec), box: new Uint8Array(3 * 1024 ** 2) })
      births.push(node.rows.latest)
    }
  })
  await begin('eve')
  const [page] = node.signedIn
  page?.feed?.want({ scope, older: 0, births })
  const counts: number[] = []
  while (counts.reduce((sum, count) => sum + count, 0) < births.length) {
    const answer = await page?.feed?.next()
    counts.push(answer?.scopes.find((one) => one.scope === scope)?.rows.length ?? 0)
  }
  expect(counts).toEqual([3, 2])
})
