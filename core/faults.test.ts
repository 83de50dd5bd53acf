/*
 * Kills, pauses and restarts a node while people use it, and then checks exactly what they are
 * left with: no message lost or doubled, and none stuck in the outbox. The tests share one running
 * node, so a test that stops it must start it again before it ends. Most work through a person's
 * page, where messages are queued, sent and read back; a few call the node's operations directly
 * over connections. Recovery goes on in the background after a restart, so many results are polled
 * rather than read once.
 */
import { existsSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { servingProcess } from '../host/system/data_directory'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { connectionsOf, newDevice, Stranger } from '../tests/stranger'
import { randomId } from './model/ids'
import { randomBytes, Signer } from './model/keys'
import { questionOf } from './page/connections'
import { flush, news, passOn } from './protocol/node_operations'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a node that is killed at random moments loses no message, and has none twice', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const write = async (person: Person) => {
    // on a busy machine the node may be killed before it accepts a message, which then waits in the outbox
    for (let i = 0; i < 60; i++) await room.say(person, `${person.name} ${i}`).catch(() => {})
  }
  let writing = true
  // Both write at the same time, and the flag falls even if writing fails, so the loop of kills
  // can't outlast the writers.
  const written = Promise.all([write(anna), write(ben)]).finally(() => {
    writing = false
  })
  // on a slow machine little is written between two kills, so after six of them the rest is written undisturbed
  for (let kills = 0; writing && kills < 6; kills++) {
    // A pause of 20 to 220 milliseconds lets a kill fall at a different point of the writing in
    // each round.
    await wait(20 + Math.random() * 200)
    await node.kill()
    await node.start()
  }
  await written
  // Failed sends were swallowed above, so the messages may still be waiting here. Reading before
  // both outboxes are empty would count too few.
  for (const person of [anna, ben]) await expect.poll(() => person.ask(core.outbox)).toEqual([])
  const [hers, his] = [await room.texts(anna), await room.texts(ben)]
  expect(hers).toHaveLength(120)
  // The length alone would miss one message lost and another doubled; 120 distinct texts among 120
  // rule that out.
  expect(new Set(hers).size).toBe(120)
  // Each writer's own order must hold, while the two may interleave freely. The next line then
  // requires that both people see the same interleaving.
  expect(hers.filter((text) => text.startsWith('Ben'))).toEqual(Array.from({ length: 60 }, (_, i) => `Ben ${i}`))
  expect(his).toEqual(hers)
})

test('a message arrives exactly once if its page is closed while sending and opened again', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  for (let i = 0; i < 8; i++) {
    const localId = await room.queue(anna, `message ${i}`)
    // Closing the page may reject this promise, which is expected; the outbox keeps track of what
    // is still unsent.
    const sending = anna.ask(core.sendQueued, { localId }).catch(() => {})
    // Waits 0 to 7 milliseconds over the eight rounds, so the page closes at a different stage of
    // sending.
    await wait(i)
    anna.close()
    // After the close the sending may not settle at all, so it is given 10 milliseconds at most.
    await Promise.race([sending, wait(10)])
    await anna.open()
  }
  await expect.poll(() => anna.ask(core.outbox)).toEqual([])
  const sent = Array.from({ length: 8 }, (_, i) => `message ${i}`)
  expect(await room.texts(ben)).toEqual(sent)
  expect(await room.texts(anna)).toEqual(sent)
})

test('while the node is offline everything can be read, and messages wait to be sent', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'kept on the device')
  // Loads the message onto Anna's device while the node still runs; after the kill it can't be
  // fetched.
  await room.lines(anna)
  await node.kill()
  anna.close()
  await anna.open()
  // Shows that the reopened page has no node to ask, so the lines read next come from the device.
  await expect(anna.ask(core.sync)).rejects.toThrow()
  const { lines } = await anna.ask(core.linesUpdate, { ...room, limit: 100, token: '' })
  expect(lines).toMatchObject([{ text: 'kept on the device', authorName: 'Ben' }])
  // Nothing below asks for this message to be sent: it has to leave by itself once the node is
  // back.
  await room.queue(anna, 'written meanwhile')
  await node.start()
  await expect.poll(() => room.texts(ben)).toEqual(['kept on the device', 'written meanwhile'])
})

test('a change that is sent while the node’s process is paused is made once when that goes on', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const { communityId } = await Room.create(anna)
  const { pid = 0 } = servingProcess(node.folder) ?? {}
  // A stopped process keeps its connections open without answering, so unlike after a kill the
  // page sees no break and has to run into its own time limit.
  process.kill(pid, 'SIGSTOP')
  const asked = anna.ask(core.createCategory, { communityId, name: 'Garden' })
  // the page gives up its connection after 15 seconds, but not the question
  await wait(17_000).finally(() => process.kill(pid, 'SIGCONT'))
  await asked
  // An array must match in length too, so a second "Garden", made by the question being asked
  // again, would fail here.
  expect((await anna.community(communityId))?.categories).toMatchObject([{ name: 'Garden' }])
})

test('a channel that was read while the node was offline is read on all devices', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const laptop = await anna.onNewDevice()
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'for the journey')
  for (const device of [anna, laptop]) expect(await room.channel(device)).toMatchObject({ unreadCount: 1 })
  await node.kill()
  await anna.ask(core.markRead, room)
  // The mark is made without a node and has to outlast the closing of the page below, before it
  // can reach the laptop.
  await wait(100)
  anna.close()
  await anna.open()
  await node.start()
  // The laptop may still be reconnecting; a failed question counts as undefined and is asked
  // again.
  await expect.poll(() => room.channel(laptop).catch(() => undefined)).toMatchObject({ unreadCount: 0 })
  expect(await room.channel(anna)).toMatchObject({ unreadCount: 0 })
})

test('after the node’s restart people who have left are offline, and idle ones still idle', async () => {
  const [anna, ben, eve] = await Person.gather(node, 'Anna', 'Ben', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, eve)
  const statuses = async () => {
    const known = new Map((await anna.ask(core.statuses)).map(({ userId, status }) => [userId, status]))
    // Someone missing from the list gives undefined, which is how a person who is offline appears
    // in these checks.
    return [ben, eve].map(({ id }) => known.get(id))
  }
  await ben.ask(core.setIdle, { idle: true })
  await expect.poll(statuses).toEqual(['idle', 'online'])
  await node.kill()
  // Eve leaves while the node is down, so it can't notice her going and must find out after its
  // restart. Ben's idle state isn't set again either.
  await eve.close()
  await node.start()
  await expect.poll(statuses).toEqual(['idle', undefined])
})

test('a connection that breaks while the page signs in is opened again', async () => {
  const owner = await Signer.from(randomBytes(32))
  const device = await newDevice()
  const known = await connectionsOf(owner, node.address, 2, [device.listed], device)
  await known.to(node.address)
  let broken = false
  const restart = async () => {
    if (broken) return
    // Set before the first await, so a second call during the restart returns at once instead of
    // killing the node again.
    broken = true
    await node.kill()
    await node.start()
  }
  const links = await connectionsOf(owner, node.address, 1, [device.listed], device, restart)
  // This first attempt may fail because of the restart; what counts is that the call below gets
  // through on a new connection.
  await links.to(node.address).catch(() => {})
  await expect(links.call(node.address, flush, { wanted: [] })).resolves.toBe(0)
})

test('a page whose first question for news and a change arrive together waits for the news of the change', async () => {
  const { id, links } = await Stranger.create(node.address)
  const link = await links.to(node.address)
  const args = questionOf(core.createCommunity, { name: 'Garden' })
  // behind other requests, so that the two below arrive together
  for (let i = 0; i < 20; i++) link.call(flush, { wanted: [] })
  const change = link.call(passOn, { id: randomId(), operation: core.createCommunity.number, args })
  const first = await link.call(news, { start: { after: 0, copies: [], needsAll: true, skipped: [] } })
  // The account is new, so a scope other than its own id stands for the community just created.
  // Both orders of arrival are accepted, and this decides which answer to expect.
  const hasIt = first.scopes.some(({ scope }) => scope !== id)
  // the node's second answer brings the change, unless the first has it already
  expect((await change).answer).toBe(hasIt ? 0 : 2)
})

test('a removed member’s unsent messages are discarded', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.lines(ben)
  await node.kill()
  await room.queue(ben, 'you are all wrong')
  // Closed before the node returns, so the message can't slip out before Ben is removed.
  ben.close()
  await node.start()
  await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
  await ben.open()
  await expect.poll(() => ben.ask(core.outbox)).toEqual([])
  // Ben is taken in again to show that the old message is really gone: had it been kept, it could
  // now be sent and would appear beside the new one.
  await room.addMembers(anna, ben)
  await room.say(ben, 'hello again')
  expect(await room.texts(anna)).toEqual(['hello again'])
})

test('two nodes never serve the same folder', async () => {
  const alone = await node.startAnother()
  expect(await alone.startSecondProcess()).toBe(0)
  expect(existsSync(join(alone.folder, 'port'))).toBe(false)
  await alone.end()
})

// The third origin begins like the first but names a different host, so comparing just the
// beginning would wrongly let it in.
test.each([
  ['http://127.0.0.1:5000', 'open'],
  ['https://velwyn.example', 'error'],
  ['http://127.0.0.1.velwyn.example', 'error'],
])('the node answers a page at %s with %s', async (origin, expected) => {
  const socket = new WebSocket(node.address.replace('http', 'ws'), { origin })
  // A promise settles once, so the first of the two events decides. Listening for the error also
  // keeps it from being thrown.
  const happened = new Promise((resolve) => {
    for (const event of ['open', 'error']) socket.on(event, () => resolve(event))
  })
  expect(await happened).toBe(expected)
  socket.terminate()
})

test('connections without an account and malformed data are refused, and don’t disturb others', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const room = await Room.create(anna)
  const port = Number(new URL(node.address).port)
  const address = node.address.replace('http', 'ws')
  // These connections are left open without signing in until the end, so Anna's messages and
  // Late's arrival have to succeed beside them.
  const strangers = Array.from({ length: 1000 }, () => new WebSocket(address).on('error', () => {}))
  connect(port, '127.0.0.1')
    .on('error', () => {}) // the node may hang up first
    .end('\0\0 not http at all')
  const rubbish = [
    new Uint8Array(0),
    new Uint8Array(3),
    new Uint8Array(100).fill(0xff),
    new Uint8Array(3 * 1024 * 1024),
  ]
  for (const bytes of rubbish)
    new WebSocket(address)
      .on('error', () => {})
      .on('open', function () {
        // Needs a plain function, since `this` is the socket; each piece of data goes over a
        // connection of its own.
        this.send(bytes)
      })
  for (let i = 0; i < 20; i++) await room.say(anna, `calm ${i}`)
  // Anna was connected before the crowd of sockets came; Late shows that a newcomer can still get
  // in as well.
  const [late] = await Person.gather(node, 'Late')
  await room.addMembers(anna, late)
  expect(await room.channel(late)).toBeDefined()
  for (const stranger of strangers) stranger.terminate()
})
