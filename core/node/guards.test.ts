/*
 * Checks that the node's answers don't give away what someone may not see. Spies collect each
 * operation while a real node registers it, together with its guard and handler. Then each
 * operation is asked twice as Eve, with the ids of something hidden and with random ones, and the
 * two answers must be the same text. An operation that a feature adds is thereby checked without
 * being listed here.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { emptyOf } from '../../src/core_bridge/wire'
import { newAccount } from '../../tests/floods'
import { openDirect } from '../features/conversations/node'
import { serveFeatures } from '../features/on_node'
import { permsOf, privateTo } from '../model/community'
import { randomId } from '../model/ids'
import { channelScope } from '../model/kind'
import { channel, newChannel } from '../model/rows'
import { openDatabase } from './database'
import { HomeNode } from './home_node'

type Ids = Readonly<Record<string, string>>

const folder = mkdtempSync(join(tmpdir(), 'velwyn-guards-'))
const database = openDatabase(folder)
/**
 * The spies have to be there before the node is created, since its constructor already serves
 * operations. They still call the real methods. What is served with `remove` is recorded too,
 * because that calls `change`.
 */
const served = [vi.spyOn(HomeNode.prototype, 'change'), vi.spyOn(HomeNode.prototype, 'answer')]
const onConnections = vi.spyOn(HomeNode.prototype, 'serve')
const node = new HomeNode(database, 'http://127.0.0.1:1')
serveFeatures(node)
const connection = { from: '', challenge: undefined, signedIn: undefined, feed: undefined, close() {} }
type Serving = Parameters<HomeNode['change']>
const operations = [
  ...served.flatMap(({ mock }) => mock.calls),
  ...onConnections.mock.calls.map(([operation, handler]): Serving => {
    // Operations on connections have no guard, so this puts them into the same form with one that
    // finds nothing. The recorded handler is the bare one: the check in `serve` that the
    // connection is signed in doesn't run here.
    return [operation, () => {}, (args, _found, who) => handler(args, connection, who)]
  }),
]
const eve = { accountId: '', deviceId: randomId(), from: '' }

/** The conversation of Anna and Ben. */
let conversation: Ids
/** A channel that Eve can't see, in a community of Anna's where she may manage everything else. */
let closed: Ids
beforeAll(async () => {
  const account = () => newAccount(node.address, 0)
  const [anna, ben, other] = await Promise.all([account(), account(), account()])
  eve.accountId = other.id
  await node.changes.make(() => {
    for (const { id, profile } of [anna, ben, other]) node.profiles.storeNewer(id, node.profiles.open(profile).newest)
    const { conversationId } = openDirect(node, anna.id, ben.profile)
    const [channelId = ''] = node.communities.find(conversationId)?.all(channel).keys() ?? []
    conversation = { communityId: conversationId, conversationId, channelId, userId: ben.id, accountId: ben.id }
    const choir = { kind: 'community', seed: randomId(), name: 'Choir', ownerId: anna.id } as const
    const communityId = node.people.create(choir, permsOf(-1))
    node.people.join(communityId, eve.accountId)
    const id = randomId()
    const place = { ...newChannel, isVoice: true, overwrites: privateTo([]) }
    node.rows.put(channelScope(communityId, id), channel, id, place)
    closed = { communityId, channelId: id, userId: anna.id, accountId: anna.id }
  })
})
afterAll(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

/** Arguments that contain these ids wherever there is a field for them. */
const argsWith = (value: unknown, ids: Ids): object => {
  // Arrays and bytes are kept as they are; only records are searched for more ids.
  const isRecord = (one: unknown) => typeof one === 'object' && !Array.isArray(one) && !ArrayBuffer.isView(one)
  const entries = Object.entries(value ?? {})
  return Object.fromEntries(
    entries.map(([name, one]) => [name, ids[name] ?? (isRecord(one) ? argsWith(one, ids) : one)]),
  )
}

/** What the node answers to Eve. Her changes are undone, and new ids made alike, so that two answers can be compared. */
const answer = async ([operation, guard, handler]: Serving, ids: Ids) => {
  const args = argsWith(emptyOf(operation.args), ids)
  let reply: unknown
  // Thrown even if the handler succeeds, so that the change is rolled back. Comparing with this
  // one object tells success from a refusal by the guard or handler, whose text then becomes the
  // answer.
  const undo = new Error()
  const ask = () => {
    reply = handler(args, guard(node, args, eve), eve)
    throw undo
  }
  const refused = await node.changes.make(ask).catch((error: Error) => error)
  const answered = refused === undo ? await Promise.resolve(reply).catch(String) : String(refused)
  return `${operation.number}: ${JSON.stringify(answered)}`.replaceAll(/\b[a-z2-7]{26}\b/g, 'an id')
}

// The ids come from functions because this table is built before `beforeAll` has set them. In the
// second case `communityId` stays real: Eve is a member there, so only the channel must seem not
// to exist.
test.each([
  ['a conversation of others', () => conversation, ['communityId', 'conversationId', 'channelId']],
  ["a channel that they don't see", () => closed, ['channelId']],
])('the answers about %s are the same as if it didn’t exist', async (_what, idsThere, names) => {
  const there = idsThere()
  const invented = { ...there, ...Object.fromEntries(names.map((name) => [name, randomId()])) }
  // Collects all differences instead of stopping at the first; each begins with the number of its
  // operation.
  const revealing: string[] = []
  for (const one of operations) {
    const answered = await answer(one, there)
    if (answered !== (await answer(one, invented))) revealing.push(answered)
  }
  expect(revealing).toEqual([])
})
