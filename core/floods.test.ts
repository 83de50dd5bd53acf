/** Whatever one person sends to a node, others still get what they need. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as core from '../src/core_bridge/core'
import { Link } from '../src/core_bridge/link'
import { decode, emptyOf, encode, make } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import {
  askWithoutReading,
  countOpen,
  newAccount,
  openIdleConnections,
  type Page,
  signInFrom,
  unfinishedMessage,
  upgradeRequest,
} from '../tests/floods'
import { newDevice } from '../tests/stranger'
import { openApiBot } from './features/bots/bot_operations'
import { HistoryTask, offerHistory } from './features/devices/model'
import { friend } from './features/friends/model'
import { changeRole } from './features/roles/model'
import { shareStream } from './features/streams/model'
import { enterVoice, showVoiceState, voiceRoom } from './features/voice/model'
import { randomId } from './model/ids'
import { randomBytes, Signer } from './model/keys'
import { channelScope, type Kind, waitingScope } from './model/kind'
import { accountIdOf, type Device, Profile, signProfile, toKnownProfile } from './model/profile'
import { newLinkCode } from './model/protection'
import {
  About,
  Content,
  category,
  communityIdOf,
  communityKeeper,
  invited,
  Member,
  Message,
  member,
  message,
  profile,
  Reaction,
  reaction,
  SealedKey,
  sealedKey,
  textContent,
} from './model/rows'
import { editionAt } from './model/said'
import { hourMs } from './model/times'
import { openDatabase } from './node/database'
import { HomeNode } from './node/home_node'
import type { Rows } from './node/rows'
import { type Asked, questionOf, readAnswer } from './page/connections'
import { bringFile, bringLinks, bringRows, comeAfter, expectCommunity, moveAway } from './protocol/moving_operations'
import {
  bringProfile,
  findProfile,
  flush,
  hello,
  invite,
  joinByCode,
  keepDecisions,
  news,
  passOn,
  passSignals,
  protocolVersion,
  takeBack,
  write,
} from './protocol/node_operations'
import { typing } from './protocol/signals'

/**
 * The tests without settings of their own share this node and what earlier ones left on it. Those
 * that need other settings start another node and end it themselves.
 */
let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Both come from ranges reserved for documentation. Mostly `elsewhere` is where too much comes
 * from, and `home` is where somebody must still be served. The node learns them from the
 * `X-Forwarded-For` header, as the requests written out below show.
 */
const [home, elsewhere] = ['192.0.2.1', '198.51.100.7']

/** Whether an unaltered page gets an answer. */
const isServed = async ({ id, link }: Page) => (await link.call(findProfile, { accountId: id })) !== undefined

/**
 * Asks by way of `passOn`, which carries the number of the operation and its encoded arguments,
 * and decodes the reply by the same operation. Each call has a new id, so repeating a question
 * makes it another one. Operations such as `news` and `findProfile` are called on the link
 * directly.
 */
const ask = async <A, R>({ link }: Page, operation: Asked<A, R>, args: A) => {
  const asked = { id: randomId(), operation: operation.number, args: questionOf(operation, args) }
  return readAnswer(operation, (await link.call(passOn, asked)).reply)
}

// In the last case even the head of the request stays unfinished, as the empty line after the
// headers is missing.
test.each([
  ['and say nothing', ''],
  ['open a page’s socket and say nothing', upgradeRequest(elsewhere)],
  ['begin a question', `POST /hooks/ HTTP/1.1\r\nHost: node\r\nX-Forwarded-For: ${elsewhere}\r\nContent-Length: 9\r\n`],
])('a page at another address can sign in while thousands of connections come %s', async (_how, begins) => {
  // This page is there before the flood, and another signs in during it. Both have to be served,
  // so the node may neither drop old connections at random nor refuse new ones.
  const there = await signInFrom(node.address, home)
  const flood = await openIdleConnections(node.address, 3000, begins)
  expect(await isServed(await signInFrom(node.address, home))).toBe(true)
  expect(await isServed(there)).toBe(true)
  // The node has to close at least two thousand of the three thousand by itself. The rest are
  // destroyed here, so that they don't burden the tests that follow.
  await expect.poll(() => countOpen(flood)).toBeLessThanOrEqual(1000)
  for (const line of flood) line.destroy()
})

// Forty connections ask a thousand times each, so forty thousand questions come from one address
// without anybody signing in. The page that signs in afterwards comes from this same address, so
// it would suffer from a limit that counts them all together.
test('somebody who keeps asking without an account doesn’t block others at the same address', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  for (let page = 0; page < 40; page++) {
    // Replaces only the beginning, so `http` becomes `ws` and `https` becomes `wss`.
    const socket = new WebSocket(paced.address.replace(/^http/, 'ws'), { headers: { 'X-Forwarded-For': elsewhere } })
    const link = await Link.open(socket, paced.address)
    const asking = Array.from({ length: 1000 }, () => link.call(hello, { version: protocolVersion }))
    // Waits for failed questions as well, because the node may refuse some of them or close the
    // connection.
    await Promise.allSettled(asking)
    link.close()
  }
  expect(await isServed(await signInFrom(paced.address, elsewhere))).toBe(true)
  await paced.end()
})

test('whoever sends thousands of requests without waiting for answers is disconnected', async () => {
  // Sends 2000 requests of 34 bytes in one go, 68,000 bytes in all, without reading an answer in
  // between.
  const [line] = await openIdleConnections(node.address, 1, 'GET /join HTTP/1.1\r\nHost: node\r\n\r\n'.repeat(2000))
  await expect.poll(() => line?.readyState).not.toBe('open')
  // 20,000 bytes for 2000 answers would be ten bytes each, less than the first line of an HTTP
  // answer takes. So the node has stopped long before it answered them all.
  expect(line?.bytesRead).toBeLessThan(20_000)
})

test('a connection that hasn’t signed in can use almost none of the node’s memory', async () => {
  const [line] = await openIdleConnections(node.address, 1, upgradeRequest(elsewhere))
  // Follows the upgrade request at once, without a sign-in, and its message is never completed.
  // The node has to end the connection instead of waiting for the rest.
  line?.write(unfinishedMessage)
  await expect.poll(() => line?.readyState).not.toBe('open')
})

test.each([
  ['questions without an end', 20, ({ socket }: Page) => socket.send(Buffer.alloc(1_900_000), { fin: false })],
  [
    'a question in thousands of pieces',
    1,
    ({ socket }: Page) => {
      for (let i = 0; i < 10_000; i++) socket.send(Buffer.alloc(1), { fin: false })
    },
  ],
  ['answers that they don’t read', 5, (page: Page) => askWithoutReading(page, 1500)],
])('an account that fills the node’s memory with %s is disconnected, and nobody else', async (_what, count, flood) => {
  // A promise that all the pages share, so they sign in as the same account.
  const account = newAccount(node.address)
  const pages = await Promise.all(Array.from({ length: count }, () => signInFrom(node.address, elsewhere, account)))
  // One of the two others has the same address as the flood. It has to stay, so the node must
  // choose by account and not by address.
  const others = await Promise.all([signInFrom(node.address, elsewhere), signInFrom(node.address, home)])
  for (const page of pages) flood(page)
  const areThere = () => {
    // a page that doesn't read notices only by writing that its connection was closed
    for (const { socket } of pages) if (socket.readyState === socket.OPEN) socket.ping()
    return pages.filter(({ link }) => !link.closed).length
  }
  // It is enough that one page has gone: the node may keep those that fit into its memory.
  await expect.poll(areThere).toBeLessThan(count)
  expect(await Promise.all(others.map(isServed))).toEqual([true, true])
  for (const { link } of [...pages, ...others]) link.close()
})

// Here the number of answers is what counts, eighty thousand of them, while the test above tries
// fewer.
test('thousands of small answers that somebody doesn’t read don’t fill the node’s memory either', async () => {
  const page = await signInFrom(node.address, elsewhere, newAccount(node.address, 0))
  askWithoutReading(page, 80_000)
  const isThere = () => {
    // a page that doesn't read notices only by writing that its connection was closed
    askWithoutReading(page, 1)
    return !page.link.closed
  }
  await expect.poll(isThere).toBe(false)
})

// Sixty requests with two hundred decisions each, twelve thousand in all, wait at the node when
// somebody at another address asks for one thing. That request has to be taken in between and not
// after the whole line.
test('expensive requests from one address don’t hold up those from another', async () => {
  const eve = await newAccount(node.address, 0)
  const known = {
    relation: 'outgoing',
    person: eve.profile,
    since: 0,
    asked: true,
    unsentChange: '',
    conversationPending: false,
  } as const
  const decisions = Array.from({ length: 200 }, () => ({
    kind: friend.number,
    id: randomId(),
    value: encode(friend.codec, known),
  }))
  // All twenty pages belong to the account made above, so its profile is the one inside the
  // decisions.
  const pages = await Promise.all(
    Array.from({ length: 20 }, () => signInFrom(node.address, elsewhere, Promise.resolve(eve))),
  )
  const honest = await signInFrom(node.address, home)
  let done = 0
  const flood = pages.flatMap((page) =>
    Array.from({ length: 3 }, () => ask(page, keepDecisions, { decisions }).then(() => done++)),
  )
  // Waits for the first answer, so the flood is certainly being worked on when the honest request
  // goes out.
  await Promise.race(flood)
  await ask(honest, core.createCommunity, { name: 'Mine' })
  // If the requests were answered strictly in order, about sixty would be done by now.
  expect(done).toBeLessThan(10)
  // Lets the rest finish, so that it doesn't slow down the next test. A refused request would also
  // fail the test here.
  await Promise.all(flood)
})

// The ten pages ask for five hundred starts together. The page at the other address asks once,
// after the first of them is answered, and must have its feed before half of them are done.
test('pages from one address that start their feed again and again don’t keep others from starting theirs', async () => {
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater: false }
  const startFeed = ({ link }: Page) => link.call(news, { start })
  const pages = await Promise.all(Array.from({ length: 10 }, () => signInFrom(node.address, elsewhere)))
  const honest = await signInFrom(node.address, home)
  let done = 0
  const flood = pages.flatMap((page) => Array.from({ length: 50 }, () => startFeed(page).then(() => done++)))
  await Promise.race(flood)
  await startFeed(honest)
  expect(done).toBeLessThan(250)
  await Promise.all(flood)
})

// One signal to a channel becomes as many as there are listeners, so a small effort of the sender
// is a large one for the node. Sixteen people listen here, and the limits have to count what is
// passed on.
test('nobody fills the node’s line by signals that it has to pass on to many people', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const eve = await signInFrom(paced.address, elsewhere, newAccount(paced.address, 0))
  const communityId = await ask(eve, core.createCommunity, { name: 'Mine' })
  const made = { communityId, name: 'general', encrypted: false, isPrivate: false, roleIds: [] }
  const channelId = await ask(eve, core.createChannel, made)
  // The code is the part of the invite address after the `#`.
  const code = (await ask(eve, core.createInvite, { communityId, validDays: 1 })).split('#')[1] ?? ''
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater: false }
  const pages = await Promise.all(
    Array.from({ length: 16 }, async () => {
      const page = await signInFrom(paced.address, home, newAccount(paced.address, 0))
      await ask(page, joinByCode, { code })
      // Asks for news again whenever an answer has come, as a page does. Only the first question
      // carries `start`, the following ones continue that feed. It runs until the link closes and
      // the call fails, which the `catch` below takes as the end.
      const listen = async (first?: typeof start): Promise<void> => {
        await page.link.call(news, { start: first })
        return listen()
      }
      listen(start).catch(() => {})
      return page
    }),
  )
  const signal = { number: typing.number, scope: channelScope(communityId, channelId), to: '' }
  const send = (bytes: number) =>
    eve.link.call(passSignals, { signals: [{ ...signal, content: new Uint8Array(bytes) }] })
  // The answer says how many people each signal went to. Repeats an empty one until all sixteen
  // are reached, because their feeds start without being waited for.
  await expect.poll(() => send(0)).toEqual([pages.length])
  // 100,000 bytes are too many for one signal to a channel, while the 60,000 further below are
  // accepted one by one.
  await expect(send(100_000)).rejects.toThrow('too large')
  // the node remembers for a while to whom somebody who is invisible has sent something
  const toNobody = { ...signal, to: 'x'.repeat(100_000), content: new Uint8Array() }
  await expect(eve.link.call(passSignals, { signals: [toNobody] })).rejects.toThrow('too large')
  // Would send 30 megabytes, which become 480 for sixteen listeners. The node has to refuse before
  // the loop ends, or the expectation fails.
  const sendMuch = async () => {
    for (let i = 0; i < 500; i++) await send(60_000)
  }
  await expect(sendMuch()).rejects.toThrow('slow down')
  for (const { link } of pages) link.close()
  await paced.end()
})

// Twelve signals of 300,000 bytes, 3.6 megabytes in all, wait for Ben while he asks for nothing.
// The node has to keep them in order and hand them out one at a time, so that a slow line isn't
// busy with a single huge answer.
test('somebody with a slow line stays connected while another person sends them one large signal after the other', async () => {
  const [eve, ben] = await Promise.all([signInFrom(node.address, elsewhere), signInFrom(node.address, home)])
  const communityId = await ask(eve, core.createCommunity, { name: 'Mine' })
  const made = { communityId, name: 'general', encrypted: false, isPrivate: false, roleIds: [] }
  const channelId = await ask(eve, core.createChannel, made)
  const code = (await ask(eve, core.createInvite, { communityId, validDays: 1 })).split('#')[1] ?? ''
  await ask(ben, joinByCode, { code })
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater: false }
  // Starts the feed before anything is sent, so the node has somewhere to collect signals for him.
  await ben.link.call(news, { start })
  // Names one person as the receiver. Signals of this size go through here, though the test above
  // sees 100,000 bytes to a whole channel refused.
  const signal = { number: typing.number, scope: channelScope(communityId, channelId), to: ben.id }
  // Fills each signal with its own number, so its first byte shows later which one it was.
  const sent = Array.from({ length: 12 }, (_, i) => new Uint8Array(300_000).fill(i))
  for (const content of sent) await eve.link.call(passSignals, { signals: [{ ...signal, content }] })
  const received: number[] = []
  while (received.length < sent.length) {
    const { signals } = await ben.link.call(news, { start: undefined })
    // other replies wait behind such an answer: a page that gets none for fifteen seconds closes the connection
    expect(signals.length).toBeLessThanOrEqual(1)
    // An empty content would appear as -1 and fail the comparison below.
    received.push(...signals.map(({ content }) => content[0] ?? -1))
  }
  // All twelve have arrived, from 0 to 11, none twice and none out of order.
  expect(received).toEqual(sent.map((_, i) => i))
})

// Each change would be told to twenty people, two hundred times. The node may leave out states
// that are outdated already, but not the last one.
test('somebody who mutes and unmutes themselves all the time doesn’t fill the node’s line, and everybody sees the last state', async () => {
  const eve = await signInFrom(node.address, elsewhere, newAccount(node.address, 0))
  const communityId = await ask(eve, core.createCommunity, { name: 'Mine' })
  const channelId = await ask(eve, core.createVoiceChannel, {
    communityId,
    name: 'talk',
    isPrivate: false,
    roleIds: [],
  })
  const code = (await ask(eve, core.createInvite, { communityId, validDays: 1 })).split('#')[1] ?? ''
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater: false }
  const told = await Promise.all(
    Array.from({ length: 20 }, async () => {
      const page = await signInFrom(node.address, home, newAccount(node.address, 0))
      await ask(page, joinByCode, { code })
      const rooms: Uint8Array[] = []
      const listen = async (first?: typeof start): Promise<void> => {
        const { signals } = await page.link.call(news, { start: first })
        // `flatMap` opens only real arrays, so the bytes of a room stay together as one entry, and
        // other signals vanish as an empty list.
        rooms.push(...signals.flatMap(({ number, content }) => (number === voiceRoom.number ? content : [])))
        return listen()
      }
      listen(start).catch(() => {})
      return rooms
    }),
  )
  await ask(eve, enterVoice, { communityId, channelId, muted: false, deafened: false })
  const changes = 200
  // Muted changes each time, but deafened is true in the last change alone. Whoever sees it has
  // therefore received the final state and not one on the way.
  for (let i = 1; i <= changes; i++) await ask(eve, showVoiceState, { muted: i % 2 === 0, deafened: i === changes })
  // Looks at the newest room that this listener has received. Before the first one the slice is
  // empty and the answer is false.
  const isDeafened = (rooms: readonly Uint8Array[]) =>
    rooms.slice(-1).some((room) => decode(voiceRoom.codec, room).participants.some(({ deafened }) => deafened))
  await expect.poll(() => told.every(isDeafened)).toBe(true)
  // Counted after everybody has the last state. Fewer than a hundred rooms for two hundred changes
  // show that the node has joined several into one.
  for (const rooms of told) expect(rooms.length).toBeLessThan(changes / 2)
})

test('many streams from one address leave room for those from another', async () => {
  // Creates a community with a voice channel, enters it, and returns a function that shares the
  // camera or another stream there. A page has to be in a voice channel before it can share.
  const talks = async (address: string) => {
    const page = await signInFrom(node.address, address)
    const communityId = await ask(page, core.createCommunity, { name: 'Mine' })
    const channel = { communityId, name: 'talk', isPrivate: false, roleIds: [] }
    const channelId = await ask(page, core.createVoiceChannel, channel)
    await ask(page, enterVoice, { communityId, channelId, muted: false, deafened: false })
    return (isCamera: boolean) => ask(page, shareStream, { isCamera, hasVoice: false })
  }
  const crowd = await Promise.all(Array.from({ length: 8 }, () => talks(elsewhere)))
  // Eight pages share two streams each, and all sixteen have to be accepted.
  await Promise.all(crowd.flatMap((share) => [share(true), share(false)]))
  // Both are in their channels before either shares, so what differs below is the address and not
  // the time of arrival.
  const [another, honest] = [await talks(elsewhere), await talks(home)]
  await expect(another(true)).rejects.toThrow("can't take more streams")
  await honest(true)
  // Asks again after the other address has got its stream, which must not have opened room for
  // this one.
  await expect(another(true)).rejects.toThrow("can't take more streams")
})

// The limit is lowered so that a few requests reach it. Each part below uses an address of its
// own, since what an address has used up stays counted, and each shows another kind of content
// that has to be counted.
test('the memory for new communities is limited by address, however many accounts create them', async () => {
  const small = await node.startAnother({ VELWYN_NODE_PACE: '', VELWYN_COMMUNITY_STORAGE_MB: '1' })
  // Signs in a new account each time. The second call from the same address is refused although
  // its account has created nothing yet.
  const create = async (address: string) => {
    const page = await signInFrom(small.address, address, newAccount(small.address, 0))
    for (let i = 0; i < 20; i++) await ask(page, core.createCommunity, { name: 'Mine' })
  }
  await create(elsewhere)
  await expect(create(elsewhere)).rejects.toThrow('too much today')
  await create(home)

  // large profiles take more than the communities themselves
  const page = await signInFrom(small.address, '203.0.113.5')
  const communityId = await ask(page, core.createCommunity, { name: 'Mine' })
  // Only one community has been created at this address. What the two invited profiles take has to
  // count, or the second community would be accepted.
  for (let i = 0; i < 2; i++)
    await ask(page, invite, { communityId, person: (await newAccount(small.address)).profile })
  await expect(ask(page, core.createCommunity, { name: 'Second' })).rejects.toThrow('too much today')

  // and so do the rules of bots
  const other = await signInFrom(small.address, '203.0.113.6', newAccount(small.address, 0))
  const place = { communityId: await ask(other, core.createCommunity, { name: 'Mine' }) }
  // The text to send makes each bot a little longer than 3000 characters. Two fit, and the third
  // is refused.
  const rules = `name "Bot"\nwhen a message is posted\n  send "${'x'.repeat(3000)}"`
  for (let i = 0; i < 2; i++) await ask(other, core.createNodeBot, { ...place, rules })
  await expect(ask(other, core.createNodeBot, { ...place, rules })).rejects.toThrow('too much today')

  // and channels that are open to many roles
  const third = await signInFrom(small.address, '203.0.113.7', newAccount(small.address, 0))
  const channel = { communityId: await ask(third, core.createCommunity, { name: 'Mine' }), name: 'x', isPrivate: true }
  const before = { name: '', permissions: 0, color: undefined }
  // Without a role id, and with an empty state before, the change creates a new role.
  const created = { communityId: channel.communityId, roleId: undefined, before, after: { ...before, name: 'Role' } }
  const roleIds = await Promise.all(Array.from({ length: 200 }, () => ask(third, changeRole, created)))
  const open = () => ask(third, core.createChannel, { ...channel, encrypted: true, roleIds })
  // Every channel names all two hundred roles, so its list of ids is much larger than the channel
  // itself. Ten of them are still accepted.
  for (let i = 0; i < 10; i++) await open()
  // Fails as soon as one of the three is refused, whichever that is.
  await expect(Promise.all([open(), open(), open()])).rejects.toThrow('too much today')
  await small.end()
})

// Five accounts may bring three megabytes each, and then the address has reached its fifteen. The
// sixth account gets nothing, although it is new, while an account at another address gets its
// full share.
test('what the node stores in a day is limited by address, however many accounts send it', async () => {
  const small = await node.startAnother({ VELWYN_NODE_PACE: '', VELWYN_COMMUNITY_STORAGE_MB: '1' })
  /** Sends a megabyte at a time until the node refuses. Returns how many it has accepted. */
  const bring = async (address: string) => {
    const page = await signInFrom(small.address, address, newAccount(small.address, 0))
    // One megabyte of letters, so each question costs far more than the community it asks for.
    const much = { name: 'x'.repeat(2 ** 20) }
    for (let brought = 0; ; brought++) {
      // Turns an error into its text, so that a success, which is the id of the community, and a
      // refusal can be searched alike. Only `too much today` ends the loop: any other result
      // counts as brought.
      const refusal = await ask(page, core.createCommunity, much).catch(String)
      if (refusal.includes('too much today')) return brought
    }
  }
  const brought: number[] = []
  for (let i = 0; i < 6; i++) brought.push(await bring(elsewhere))
  // three megabytes for each account, and fifteen for the address
  expect(brought).toEqual([3, 3, 3, 3, 3, 0])
  expect(await bring(home)).toBe(3)
  await small.end()
})

// The node keeps its answers in a table. If each refusal carried much with it, a question of a few
// bytes would grow into a large row there.
test('nobody fills the node’s disk with its own answers, by asking it again and again to keep something invalid', async () => {
  const page = await signInFrom(node.address, elsewhere, newAccount(node.address, 0))
  const { id, profile: person } = await newAccount(node.address, 60)
  const known = { ...emptyOf(friend.codec), relation: 'friend' as const, person: toKnownProfile(person) }
  const keep = (value: Uint8Array) => ask(page, keepDecisions, { decisions: [{ kind: friend.number, id, value }] })
  // An empty list means that the decision was kept. From here on the node has a valid value under
  // this id, with a whole profile in it.
  expect(await keep(encode(friend.codec, known))).toEqual([])
  // The sum over an empty table is null, which counts as 0 here.
  const before = node.select('SELECT sum(length(reply)) FROM answers')[0] ?? 0
  // A single zero byte is no valid decision, so the answer contains one entry each time instead of
  // none.
  for (let i = 0; i < 100; i++) expect(await keep(new Uint8Array(1))).toHaveLength(1)
  // A hundred answers may take less than a thousand bytes each on average.
  expect(Number(node.select('SELECT sum(length(reply)) FROM answers')[0]) - Number(before)).toBeLessThan(100_000)
})

test('nobody fills their account with so much that the node stands still whenever one of their pages starts', async () => {
  const account = newAccount(node.address, 3)
  const page = await signInFrom(node.address, elsewhere, account)
  // Fifty of these signatures make 1.5 megabytes together. All fifty decisions come back below,
  // while the test above gets an empty list for one that is kept.
  const keeper = { ...emptyOf(communityKeeper.codec), signature: new Uint8Array(30_000) }
  const value = encode(communityKeeper.codec, keeper)
  const decisions = Array.from({ length: 50 }, () => ({ kind: communityKeeper.number, id: randomId(), value }))
  expect(await ask(page, keepDecisions, { decisions })).toHaveLength(50)
  // A name of 1.9 megabytes makes each offered history almost as large as a big question can be in
  // these tests.
  const copy = { ...emptyOf(HistoryTask), fromName: 'x'.repeat(1_900_000) }
  const { devices } = toKnownProfile((await account).profile).profile
  const offered = devices.map(({ id: deviceId }) => ask(page, offerHistory, { deviceId, copy }))
  // The offers go to different devices of the same account. Exactly two are accepted, about 3.8
  // megabytes, so the limit has to count them together. `allSettled` is needed because the others
  // are refused.
  expect((await Promise.allSettled(offered)).filter(({ status }) => status === 'fulfilled')).toHaveLength(2)
})

// The two attempts differ only in the length of the secret. The short one has to succeed, which
// shows that the long one wasn't refused for something else.
test('nobody keeps a node from starting by bots with secrets of megabytes', async () => {
  const page = await signInFrom(node.address, elsewhere)
  const communityId = await ask(page, core.createCommunity, { name: 'Mine' })
  const bot = { communityId, botId: '', name: 'Helper', secretDigest: randomBytes(32) }
  const open = (length: number) => ask(page, openApiBot, { ...bot, signingSecret: 'x'.repeat(length) })
  await expect(open(1_000_000)).rejects.toThrow('bad key')
  await open(43)
})

// One message makes thirty bots check six hundred conditions each, eighteen thousand in all. The
// node has to pause in between to answer somebody else.
test('thirty bots with six hundred conditions each don’t hold up others when somebody writes', async () => {
  const [eve, honest] = [await signInFrom(node.address, elsewhere), await signInFrom(node.address, home)]
  const communityId = await ask(eve, core.createCommunity, { name: 'Mine' })
  const channelId = await ask(eve, core.createChannel, {
    communityId,
    name: 'bots',
    encrypted: false,
    isPrivate: false,
    roleIds: [],
  })
  // Ten conditions in one rule, repeated sixty times below. The message consists of the letter a
  // and spaces, and each condition looks for a text that ends with b. So none is met, no `stop`
  // ends the work early, and all ten have to be checked.
  const checks = `when a message is posted\n  if ${Array(10).fill('the text contains "{args9}b"').join(' or ')}\n    stop\n`
  // The last rule has no condition and sends an answer, which shows that the bot has been through
  // all rules before it.
  const rules = `name "Bot"\n${checks.repeat(60)}when a message is posted\n  send "done"`
  const count = 30
  for (let i = 0; i < count; i++) {
    const botId = await ask(eve, core.createNodeBot, { communityId, rules })
    // The bot is created first and then saved as running with the same rules.
    await ask(eve, core.saveBot, { communityId, botId, rules, running: true })
  }
  // Counts the messages in the node's database, those of earlier tests included, so the test
  // compares with the number before.
  const written = () => Number(node.select('SELECT count(*) FROM rows WHERE kind = ?', message.number)[0])
  const before = written()
  const box = encode(Content, textContent('a '.repeat(2000)))
  const sealed = { keys: [], box, signature: new Uint8Array(64), newKey: undefined, edition: editionAt(Date.now()) }
  const place = { communityId, channelId, kind: message.number, id: randomId(), belongsTo: '' }
  const began = performance.now()
  await eve.link.call(write, { ...place, ...sealed, edits: false, files: [] })
  let longest = 0
  // Eve's message and the answers of thirty bots make 31 new rows. The loop ends when the last of
  // them is there.
  while (written() <= before + count) {
    const asked = performance.now()
    // Asks one small question after the other for as long as the bots work, and keeps the longest
    // wait.
    await isServed(honest)
    longest = Math.max(longest, performance.now() - asked)
  }
  // held up, they would wait all the time
  expect(longest).toBeLessThan((performance.now() - began) / 2)
})

test('whoever moves a community here can’t have tens of thousands of rows written at once, or gigabytes', async () => {
  const eve = await signInFrom(node.address, elsewhere)
  const known = {
    kind: 'community',
    seed: `${eve.id} 1`,
    ownerId: eve.id,
    name: 'Mine',
    keptBy: 'http://other',
  } as const
  // The id follows from what is known of the community, so both have to be sent unchanged.
  const communityId = await communityIdOf(known)
  // Announces the community. What is brought afterwards refers to it by its id.
  await ask(eve, expectCommunity, { about: make(About, known), profiles: [], storage: undefined })
  // The rows have no value, so a refusal can only come from their number or from the length of an
  // id.
  const bring = (count: number, id: () => string) => {
    const rows = Array.from({ length: count }, () => ({ kind: invited.number, id: id(), value: undefined, born: 1 }))
    return ask(eve, bringRows, { communityId, carried: [{ scope: communityId, rows }] })
  }
  // Shows that a moderate number is accepted. Four times as many in one question are not.
  await bring(5000, randomId)
  await expect(bring(20_000, randomId)).rejects.toThrow('too large')
  // what is long in a row may also be its id
  await expect(bring(1, () => 'x'.repeat(1_500_000))).rejects.toThrow('bad community')

  // or the scope, or what a file names
  const long = 'x'.repeat(100_000)
  // Contains no row at all: the long name of the scope alone has to be refused.
  const channels = { communityId, carried: [{ scope: channelScope(communityId, long), rows: [] }] }
  await expect(ask(eve, bringRows, channels)).rejects.toThrow('bad community')
  const file = { id: randomId(), channelId: '', accountId: eve.id, belongsTo: long, size: 1, storedAt: 1 }
  const bringing = eve.link.call(bringFile, { communityId, file, from: 0, piece: new Uint8Array(1) })
  await expect(bringing).rejects.toThrow('bad file reference')

  // what every link contains is written thousands of times when the community moves on
  const link = { communityId, by: long, until: 2 ** 50, movedTo: '', isPublic: false }
  // The code is a valid one for this community, so the long `by` is what remains to object to.
  const links = [{ code: newLinkCode(communityId), link }]
  await expect(ask(eve, bringLinks, { communityId, links })).rejects.toThrow('bad community')
  const away = { communityId, address: long, upTo: Number.MAX_SAFE_INTEGER }
  await expect(ask(eve, moveAway, away)).rejects.toThrow('too large')
})

// Many requests of allowed size could pile up rows that the node later reads together. Three kinds
// of such piles are tried, and each has to be refused on the way.
test('whoever moves a community here can’t make the node read hundreds of thousands of rows in one go', async () => {
  const account = await newAccount(node.address, 0)
  const eve = await signInFrom(node.address, elsewhere, Promise.resolve(account))
  const owned = { kind: 'community', seed: `${eve.id} 2`, ownerId: eve.id, keptBy: 'http://other' } as const
  const communityId = await communityIdOf(owned)
  const expectIt = () =>
    ask(eve, expectCommunity, { about: make(About, owned), profiles: [account.profile], storage: undefined })
  // Encodes a value by the codec of its kind, in the form in which `bringRows` carries it. All
  // rows get the same `born`.
  const row = <T>({ number, codec }: Kind<T>, id: string, value: T) => ({
    kind: number,
    id,
    value: encode(codec, value),
    born: 1,
  })
  const key = (id: string) => row(sealedKey, id, { ...emptyOf(SealedKey), communityId })
  const keysOf = (accountId: string) => waitingScope(communityId, accountId)

  // The order matters: the community is announced, gets its owner as a member, arrives with
  // `comeAfter` and moves away again. Then it is expected a second time, and the floods below meet
  // a community that has been here before.
  await expectIt()
  const own = [row(member, eve.id, emptyOf(Member))]
  await ask(eve, bringRows, { communityId, carried: [{ scope: communityId, rows: own }] })
  await ask(eve, comeAfter, { communityId, marks: [], code: '' })
  await ask(eve, moveAway, { communityId, address: 'http://other', upTo: Number.MAX_SAFE_INTEGER })
  await expectIt()
  const scope = channelScope(communityId, randomId())
  const together = <T>(into: string, rows: readonly T[]) => [{ scope: into, rows }]
  // Each function makes 6000 ids into rows: reactions in one channel, keys in Eve's single scope,
  // or one key in each of 6000 scopes. A limit for each scope would miss the last of them.
  const floods = [
    // a message is read with its reactions, and all keys of an account when its page starts
    (ids: readonly string[]) =>
      together(
        scope,
        ids.map((id) => row(reaction, id, emptyOf(Reaction))),
      ),
    (ids: readonly string[]) => together(keysOf(eve.id), ids.map(key)),
    // all scopes of a community are read when it goes
    (ids: readonly string[]) => ids.flatMap((id) => together(keysOf(id), [key(id)])),
  ]
  for (const flood of floods) {
    const bring = async () => {
      // Brings at most 240,000 rows in forty requests. The first refusal ends the loop, and
      // without one `bring` succeeds and the expectation fails.
      for (let brought = 0; brought < 240_000; brought += 6000)
        await ask(eve, bringRows, { communityId, carried: flood(Array.from({ length: 6000 }, randomId)) })
    }
    await expect(bring()).rejects.toThrow('too large')
  }
})

test('large messages can move here, but only few that the node would have to read together, and few large keys', async () => {
  const small = await node.startAnother({ VELWYN_NODE_PACE: '', VELWYN_COMMUNITY_STORAGE_MB: '1' })
  const account = await newAccount(small.address, 0)
  const eve = await signInFrom(small.address, elsewhere, Promise.resolve(account))
  const owned = { kind: 'community', seed: `${eve.id} 3`, ownerId: eve.id, keptBy: 'http://other' } as const
  const communityId = await communityIdOf(owned)
  await ask(eve, expectCommunity, { about: make(About, owned), profiles: [account.profile], storage: undefined })
  const bytes = new Uint8Array(90_000)
  const scope = channelScope(communityId, randomId())
  // Brings ten rows in ten requests, about 900,000 bytes in all. The caller decides by `i`, from 1
  // to 10, which `born` each row gets.
  const bring = async (into: string, rowAt: (i: number) => { kind: number; value: Uint8Array; born: number }) => {
    for (let i = 1; i <= 10; i++)
      await ask(eve, bringRows, { communityId, carried: [{ scope: into, rows: [{ id: randomId(), ...rowAt(i) }] }] })
  }
  const written = { kind: message.number, value: encode(message.codec, { ...emptyOf(Message), box: bytes }) }
  const key = encode(sealedKey.codec, { ...emptyOf(SealedKey), communityId, signature: bytes })
  // Messages with ten different values of `born` are all accepted, so their size alone is no
  // reason to refuse them.
  await bring(scope, (born) => ({ ...written, born }))
  // The same messages again, but all with the same `born`, in the same channel and on top of the
  // first ten.
  await expect(bring(scope, () => ({ ...written, born: 1 }))).rejects.toThrow('too much today')
  const keys = waitingScope(communityId, eve.id)
  // Keys are refused even when each has a `born` of its own, because a page that starts reads all
  // keys of its account together.
  await expect(bring(keys, (born) => ({ kind: sealedKey.number, value: key, born }))).rejects.toThrow('too much today')
  await small.end()
})

// Nobody has reacted here: the ids are invented, and the same twenty are taken back each time. The
// node accepts a thousand of them in fifty requests, and refuses the next request.
test('nobody fills a message with reactions that they take back again and again', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const eve = await signInFrom(paced.address, elsewhere, newAccount(paced.address, 0))
  const communityId = await ask(eve, core.createCommunity, { name: 'Mine' })
  const channel = { communityId, name: 'general', encrypted: true, isPrivate: false, roleIds: [] }
  const channelId = await ask(eve, core.createChannel, channel)
  const ids = Array.from({ length: 20 }, randomId)
  for (let i = 0; i < 50; i++) await ask(eve, takeBack, { communityId, channelId, ids })
  await expect(ask(eve, takeBack, { communityId, channelId, ids })).rejects.toThrow('too fast')
  await paced.end()
})

test('nobody brings thousands of invented people into a community, however slowly', async () => {
  // Only these two are replaced, so other timers go on as usual. It happens before the node is
  // created, so that the node's own intervals follow the invented time too.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-people-'))
  const database = openDatabase(folder)
  // Created directly on an empty database, without a server, since the test calls a single method
  // of it.
  const slow = new HomeNode(database, 'http://127.0.0.1:1')
  const { profile } = await newAccount('', 0)
  const invitePeople = () => {
    // A hundred people an hour for twenty hours, two thousand in all. The clock moves an hour
    // before each hundred, so a limit that forgets everything after an hour wouldn't notice.
    for (let hour = 0; hour < 20; hour++) {
      vi.advanceTimersByTime(hourMs)
      for (let i = 0; i < 100; i++) slow.limitProfileMemory({ from: elsewhere, accountId: 'eve' }, profile)
    }
  }
  expect(invitePeople).toThrow('too many invites')
  // The database has to be closed before its folder is removed.
  database.close()
  rmSync(folder, { recursive: true })
  vi.useRealTimers()
})

const large = 'x'.repeat(32_000)
/**
 * Writes the profile into the rows directly, so nobody checks its empty signature. Returns the id,
 * which callers use as the author of something.
 */
const addLargeProfile = (rows: Rows, communityId: string) => {
  const id = randomId()
  const signed = { content: encode(Profile, make(Profile, { picture: large })), signature: new Uint8Array() }
  rows.put(communityId, profile, id, toKnownProfile(signed))
  return id
}

// 1300 rows of 32,000 letters make 41.6 megabytes. Both cases write them straight into the
// community, past the limits that the node sets for questions.
test.each([
  ['invited people', addLargeProfile],
  [
    'categories',
    (rows: Rows, communityId: string) => rows.put(communityId, category, randomId(), { name: large, position: 0 }),
  ],
])('whoever joins a community with forty megabytes of %s can go on using their node', async (_what, add) => {
  const [ben, eve] = await Person.gather(node, 'Ben', 'Eve')
  const [room, trap] = [await Room.create(ben), await Room.create(eve)]
  const joinAddress = await eve.ask(core.createInvite, { ...trap, validDays: 7 })
  // Eve leaves before the rows are added, so her page doesn't have to receive them.
  eve.close()
  await node.alter((rows) => {
    for (let i = 0; i < 1300; i++) add(rows, trap.communityId)
  })
  await ben.ask(core.sync)
  await ben.ask(core.joinLink, { joinAddress })
  // Ben writes in his own community right after joining the large one, which shows that his page
  // still works while that one is loading.
  await room.say(ben, 'still here')
  await expect.poll(() => ben.communities()).toHaveLength(2)
  // Leaving has to work as well, and his own community must be unharmed afterwards.
  await ben.ask(core.leaveCommunity, trap)
  expect(await room.texts(ben)).toEqual(['still here'])
  ben.close()
})

test('somebody new can open a channel where a thousand people with hundreds of devices have reacted to a message', async () => {
  const eve = await Person.create('Eve', node)
  const { communityId, channelId } = await Room.create(eve)
  const joinAddress = await eve.ask(core.createInvite, { communityId, validDays: 7 })
  eve.close()
  const scope = channelScope(communityId, channelId)
  const messageId = randomId()
  await node.alter((rows) => {
    // The author of the message has a large profile too, so 1301 profiles belong to this one
    // message.
    rows.put(scope, message, messageId, make(Message, { authorId: addLargeProfile(rows, communityId) }))
    // All reactions get the `born` of the message instead of one each, so they belong to the same
    // moment as it does.
    const born = rows.latest
    for (let i = 0; i < 1300; i++)
      rows.put(scope, reaction, randomId(), make(Reaction, { authorId: addLargeProfile(rows, communityId) }), { born })
  })
  const ben = await signInFrom(node.address, home, newAccount(node.address, 0))
  await ask(ben, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [], membersLater: true }
  await ben.link.call(news, { start })
  // Asks for the hundred latest messages of the channel, of which there is just one. Its reactions
  // and their authors have to come with it.
  await ben.link.call(flush, { wanted: [{ scope, older: 100, births: [] }] })
  // A set, because the same profile may come in more than one answer.
  const known = new Set<string>()
  // Reads one answer after the other until the message is among the rows. Profiles in that last
  // answer still count.
  for (let isThere = false; !isThere; ) {
    const { scopes } = await ben.link.call(news, { start: undefined })
    const rows = scopes.flatMap((one) => one.rows)
    for (const { kind, id } of rows) if (kind === profile.number) known.add(id)
    isThere = rows.some(({ id }) => id === messageId)
  }
  // More than 1300 means that the authors of all reactions and of the message were known no later
  // than the message itself.
  expect(known.size).toBeGreaterThan(1300)
})

test('a profile with hundreds of devices isn’t written to hundreds of communities, unless it only removes one', async () => {
  // The test signs the profile itself, so it can list as many devices as it likes and sign each
  // new version with the same key.
  const owner = await Signer.from(randomBytes(32))
  const [own, ...others] = await Promise.all(Array.from({ length: 200 }, newDevice))
  if (!own) throw new Error('no device')
  const sign = (number: number, devices: readonly Device[]) =>
    signProfile(owner, make(Profile, { accountKey: owner.publicKey, number, name: 'Eve', devices }))
  // The device that the page signs in with comes first, which the removal below relies on.
  const listed = [own, ...others].map((one) => one.listed)
  const [id, profile] = [await accountIdOf(owner.publicKey), await sign(1, listed)]
  const eve = await signInFrom(
    node.address,
    elsewhere,
    Promise.resolve({ ...own, id, deviceId: own.listed.id, profile }),
  )
  const change = async (number: number, devices: readonly Device[]) =>
    ask(eve, bringProfile, { person: await sign(number, devices) })
  // Each community keeps its members' profiles, so a change of this one would have to be written
  // four hundred times with two hundred devices.
  for (let i = 0; i < 400; i++) await ask(eve, core.createCommunity, { name: 'Mine' })
  // One more device makes 201, and the node refuses the new version.
  await expect(change(2, [...listed, (await newDevice()).listed])).rejects.toThrow('too large')
  // Uses the number 2 again, which is still free because the refused version wasn't stored. All
  // devices but the first are marked as removed: the page is signed in with that one.
  await change(
    2,
    listed.map((device, i) => (i > 0 ? { ...device, removedAt: 1 } : device)),
  )
  // Asks the node for the profile, to see that the second version was really stored.
  const stored = await eve.link.call(findProfile, { accountId: id })
  expect(stored && toKnownProfile(stored).profile.number).toBe(2)
})
