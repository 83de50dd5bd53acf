/*
 * Tests how a node copies announcements into channels that follow others, mainly against small
 * local servers that play the source's node and answer with encoded `Posts`. `follow` sets up a
 * node with a channel and its follows. A test then moves the fake clock on by a minute, which
 * starts a round of copying, and polls until the outcome shows, because requests run in real time.
 * Many of the sources here send too much, keep the node waiting or name odd addresses, and the
 * tests check that the node keeps its limits and stays responsive.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as letNodeRun } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyOf, encode } from '../../../src/core_bridge/wire'
import { newAccount } from '../../../tests/floods'
import { AttachedFile, mostFileBytes } from '../../model/attached'
import { randomId } from '../../model/ids'
import { channelScope, officeScope, parseScope } from '../../model/kind'
import { about, Content, channel, member, message, newChannel, noAbout, textContent } from '../../model/rows'
import { minuteMs } from '../../model/times'
import { openDatabase } from '../../node/database'
import { HomeNode } from '../../node/home_node'
import { sizeOf } from '../../node/rows'
import { digestId } from '../../node/signatures'
import { copyingOf } from './copying'
import { follower, Posts, Source, source, sourcesScope } from './model'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-copying-'))
})
afterEach(() => {
  // `follow` replaces the clock, so the real one must be back before the next test.
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

/**
 * A test gives only the fields that matter to it, and `emptyOf` fills in the others.
 */
const serve = async (answer: (path: string) => Partial<Posts>) => {
  const server = createServer(({ url = '' }, response) => {
    response.end(encode(Posts, { ...emptyOf(Posts), ...answer(url) }))
  }).listen(0, '127.0.0.1')
  // Port 0 has the system choose a free port, which is known only once the server listens.
  await once(server, 'listening')
  return { server, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

/** A node with a channel that follows the source at `address`, once for each id. */
const follow = async (address: string, ...followIds: readonly string[]) => {
  // This must come before `copyingOf`, which sets the interval. Only the interval and the date are
  // fake: sockets, `setImmediate` and the timeouts of requests go on in real time, so a round can
  // finish without the clock being moved again.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  const database = openDatabase(folder)
  // The node's own address is a private one, and only then does copying ask private addresses such
  // as those of the test servers. Its port differs from theirs, so they count as other nodes.
  const node = new HomeNode(database, 'http://127.0.0.1:1')
  const [communityId, channelId] = [randomId(), randomId()]
  const scope = channelScope(communityId, channelId)
  // Both the community and the channel must exist, because copying ends a follow whose channel
  // isn't kept here.
  await node.changes.make(() => {
    node.rows.put(communityId, about, communityId, { ...noAbout, kind: 'community' })
    node.rows.put(scope, channel, channelId, newChannel)
    // All follows made here name the same `followedBy`, so they share one limit and run one after
    // the other.
    const followed = { ...emptyOf(Source), communityId, channelId, address }
    for (const id of followIds) node.rows.put(sourcesScope, source, id, followed)
  })
  copyingOf(node)
  return { database, node, scope }
}

test('if a source always has more posts, they are copied no faster than people could write them', async () => {
  let requests = 0
  const { server, address } = await serve(() => {
    requests++
    const written = {
      authorId: randomId(),
      device: '',
      signature: new Uint8Array(),
      edition: 0,
      sentAt: 1,
      editedAt: 0,
    }
    const box = encode(Content, textContent('more'))
    const posts = Array.from({ length: 100 }, () => ({
      ...written,
      id: randomId(),
      box,
      withdrawn: false,
      botKind: '' as const,
    }))
    return { upTo: requests, posts }
  })
  const { database, node, scope } = await follow(address, 'first', 'second')
  const copied = () => node.rows.stored(scope, message).length
  // The account may copy 120 posts a minute, and each answer brings 100 new ones. The first follow
  // copies all of its 100, and the second gets to 20 before the limit stops it. The next minute
  // adds 120 again, which makes 240.
  for (const [round, most] of [120, 240].entries()) {
    vi.advanceTimersByTime(minuteMs)
    await expect.poll(copied).toBe(most)
    // each follow asks once
    await expect.poll(() => requests).toBe(2 * (round + 1))
  }
  server.close()
  database.close()
})

test('a source has the limits of its network, however many names it has', async () => {
  const authors = { first: await newAccount('', 0), second: await newAccount('', 0) }
  const { server, address } = await serve((path) => {
    // The path of a request contains the id of the follow, so each follow gets a post and a
    // profile of another author.
    const { id: authorId, profile } = authors[path.includes('first') ? 'first' : 'second']
    const written = { id: randomId(), authorId, device: '', signature: new Uint8Array(), edition: 1, sentAt: 1 }
    const box = encode(Content, textContent('more'))
    return {
      upTo: 7,
      posts: [{ ...written, box, editedAt: 0, withdrawn: false, botKind: '' as const }],
      profiles: [profile],
    }
  })
  const { database, node } = await follow(address, 'first')
  const { first } = Object.fromEntries(node.rows.list(sourcesScope, source))
  // The same server under a second name. A limit for each host name would count the two follows
  // apart.
  const named = { ...emptyOf(Source), ...first, address: address.replace('127.0.0.1', 'localhost') }
  await node.changes.make(() => node.rows.put(sourcesScope, source, 'second', named))
  const limits = [vi.spyOn(node, 'limitMemory'), vi.spyOn(node, 'countReceived')] as const
  vi.advanceTimersByTime(minuteMs)
  // `after` is stored last, once the posts of an answer are copied, so from here on the spies have
  // seen all calls.
  await expect.poll(() => node.rows.list(sourcesScope, source).map(([, { after }]) => after)).toEqual([7, 7])
  const counted = limits.flatMap(({ mock }) => mock.calls.map(([{ from }]) => from))
  // Each of the two follows counts one answer and one profile, which makes four calls. The set
  // then leaves a single value if they all name the same network.
  expect([counted.length, ...new Set(counted)]).toEqual([4, '127.0.0.1'])
  server.close()
  database.close()
})

test('a source that sends large files, and then lets the node wait, is given up if others need the memory', async () => {
  const files = [randomId(), randomId()].map((fileId) => ({ ...emptyOf(AttachedFile), fileId }))
  const post = { id: randomId(), authorId: randomId(), device: '', signature: new Uint8Array(), edition: 1 }
  const box = encode(Content, { ...textContent('Look'), files })
  const posts = [{ ...post, box, sentAt: 1, editedAt: 0, withdrawn: false, botKind: '' as const }]
  let hasEnded = false
  const server = createServer(({ url = '' }, response) => {
    const [first = '', second = ''] = files.map(({ fileId }) => fileId)
    // The first file arrives whole. The second sends a few bytes and never ends, so only the node
    // can close that connection, which `hasEnded` records.
    if (url.endsWith(first)) response.end(Buffer.alloc(mostFileBytes))
    else if (url.endsWith(second)) response.on('close', () => (hasEnded = true)).write('wait')
    else response.end(encode(Posts, { ...emptyOf(Posts), posts, upTo: 7 }))
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { database, node } = await follow(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, 'first')
  vi.advanceTimersByTime(minuteMs)
  // More than the size of one file is in use: the node holds the first while it waits for the
  // second.
  await expect.poll(() => node.memory.size).toBeGreaterThan(mostFileBytes)
  // A hundred other addresses now ask for 4 MB each, 400 MB together, so that memory runs short.
  for (let i = 0; i < 100; i++) node.memory.share({ from: `address ${i}` }, () => {}).resize(4 * 1024 ** 2)
  await expect.poll(() => hasEnded).toBe(true)
  server.close()
  database.close()
})

test('an altered source has the node store no more of it than of others, neither with its posts nor in memory', async () => {
  const long = 'x'.repeat(100_000)
  // The excess is in `device` and `signature`, outside the box, whose size has a limit of its own.
  // The long id in `starts` aims at the stored source instead.
  const post = { id: randomId(), authorId: randomId(), device: long, signature: new Uint8Array(100_000), edition: 1 }
  const box = encode(Content, textContent('The bridge is closed'))
  const posts = [{ ...post, box, sentAt: 1, editedAt: 0, withdrawn: false, botKind: '' as const }]
  let requests = 0
  const { server, address } = await serve(() => ({ posts, upTo: ++requests, starts: [{ id: long, from: 1 }] }))
  const { database, node, scope } = await follow(address, 'first')
  for (const round of [1, 2]) {
    vi.advanceTimersByTime(minuteMs)
    // Requests are counted here instead of waiting for `after`: a source with so long a start is
    // over the 4 KB that `putSource` allows, so its row stays as it was.
    await expect.poll(() => requests).toBe(round)
  }
  const sizes = [...node.rows.stored(scope, message), ...node.rows.stored(sourcesScope, source)].map(sizeOf)
  expect(sizes).toHaveLength(2)
  expect(Math.max(...sizes)).toBeLessThan(1000)
  server.close()
  database.close()
})

test('nobody keeps an announcement out of a channel by writing a message with the id of its copy first', async () => {
  const id = randomId()
  const box = encode(Content, textContent('The bridge is closed'))
  const post = { id, authorId: randomId(), device: '', signature: new Uint8Array(), edition: 1 }
  const posts = [{ ...post, box, sentAt: 1, editedAt: 0, withdrawn: false, botKind: '' as const }]
  const { server, address } = await serve(() => ({ posts, upTo: 7 }))
  const { database, node, scope } = await follow(address, 'first')
  // Edition 2 is above the announcement's 1. If this message were taken for the copy, the
  // announcement would seem to be old and be left out.
  const written = { ...emptyOf(message.codec), authorId: randomId(), edition: 2 }
  // everybody who reads both channels knows these two ids
  await node.changes.make(() => node.rows.put(scope, message, digestId(`first ${id}`), written))
  vi.advanceTimersByTime(minuteMs)
  await expect.poll(() => node.rows.read(sourcesScope, source, 'first')?.after).toBe(7)
  // The message keeps its place, and the copy is stored beside it under an id made with the
  // follow's secret, which members don't know.
  expect(node.rows.list(scope, message).map(([, { authorId }]) => authorId)).toEqual([written.authorId, post.authorId])
  server.close()
  database.close()
})

test('a source can name another node, but no other path there', async () => {
  const paths: string[] = []
  const other = await serve((path) => {
    paths.push(path)
    // An answer without posts that says it is complete ends the round, and nothing is stored.
    return { isAll: true }
  })
  // If the node appended its own path to this address as it stands, `/follows/…` would become the
  // value of `all`, and the request would go to `/admin/delete`. Only the origin may be kept.
  const { server, address } = await serve(() => ({ movedTo: `${other.address}/admin/delete?all=` }))
  const { database } = await follow(address, 'first')
  vi.advanceTimersByTime(minuteMs)
  await expect.poll(() => paths).toEqual([expect.stringMatching(/^\/follows\//)])
  for (const one of [server, other.server]) one.close()
  database.close()
})

/** The longest time for which the node was busy until `isDone`, as a part of the whole time. */
const longestPause = async (isDone: () => boolean) => {
  const began = performance.now()
  let longest = 0
  for (let last = began; !isDone(); last = performance.now()) {
    // This resolves after a turn of the event loop, so a lap lasts as long as other work held the
    // loop. As a part of the whole time, the result depends less on the speed of the computer: 50
    // ms out of 400 are 0.125.
    await letNodeRun()
    longest = Math.max(longest, performance.now() - last)
  }
  return longest / (performance.now() - began)
}

test('a new announcement doesn’t hold up the node while a hundred channels there ask for it', async () => {
  // Without ids this makes only the node and the channel; the hundred follows are added below.
  const { database, node, scope: into } = await follow('')
  const [communityId, channelId, by] = [randomId(), randomId(), randomId()]
  const { origin } = emptyOf(Source)
  // copies, which aren't passed on: only reading them takes time here
  const copy = { ...emptyOf(message.codec), box: new Uint8Array(300), origin }
  const announce = () => node.rows.put(channelScope(communityId, channelId), message, randomId(), copy)
  const follows = Array.from({ length: 100 }, randomId)
  await node.changes.make(() => {
    node.rows.put(communityId, about, communityId, { ...noAbout, kind: 'community' })
    node.rows.put(communityId, member, by, emptyOf(member.codec))
    const open = { ...newChannel, kind: 'announcement', encrypted: false } as const
    node.rows.put(channelScope(communityId, channelId), channel, channelId, open)
    for (let i = 0; i < 3000; i++) announce()
    // With the node's own address as source, a committed message starts the copying, and the clock
    // needn't move.
    const followed = { ...emptyOf(Source), address: node.address, origin: { ...origin, communityId, channelId } }
    const { communityId: there, channelId: target = '' } = parseScope(into)
    for (const id of follows) {
      const registered = { channelId, by, secretDigest: digestId(''), since: 0, ofPrivate: false }
      node.rows.put(officeScope(communityId), follower, id, registered)
      node.rows.put(sourcesScope, source, id, { ...followed, communityId: there, channelId: target })
    }
  })
  await node.changes.make(announce)
  // `after` begins at 0 and rises only when a follow has finished a round.
  const areCopied = () => follows.every((id) => (node.rows.read(sourcesScope, source, id)?.after ?? 0) > 0)
  // Reading about 3000 messages for each of a hundred follows without a break would be nearly one
  // single pause, close to 1.
  expect(await longestPause(areCopied)).toBeLessThan(0.25)
  database.close()
})

test('a source that sends tens of thousands of deleted posts doesn’t hold up the node', async () => {
  const none = { authorId: '', device: '', box: new Uint8Array(), signature: new Uint8Array(), edition: 0, sentAt: 0 }
  // A deleted post that was never copied has nothing new, so no file is fetched and no row
  // written. What remains is the loop over 20,000 posts, which must let other work run in between.
  const deleted = { ...none, editedAt: 0, withdrawn: true, botKind: '' as const }
  const posts = Array.from({ length: 20_000 }, () => ({ ...deleted, id: randomId() }))
  const { server, address } = await serve(() => ({ posts, upTo: 7 }))
  const { database, node } = await follow(address, 'first')
  vi.advanceTimersByTime(minuteMs)
  const isCopied = () => node.rows.read(sourcesScope, source, 'first')?.after === 7
  expect(await longestPause(isCopied)).toBeLessThan(0.5)
  server.close()
  database.close()
})
