/*
 * Puts a node behind a TCP line that can be slowed, cut or silenced, and checks that pages still
 * deliver and receive everything. The tests share that line and node, so a test that changes the
 * line sets it back before it ends. They choose speeds at which a transfer takes longer than the
 * line or page lasts, and then poll until the result has arrived on the other side.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { TcpLine } from '../tests/tcp_line'

let near: TestNode
let node: TestNode
let line: TcpLine
beforeAll(async () => {
  line = await TcpLine.open()
  near = await TestNode.start()
  node = await near.startBehind(line)
})
afterAll(async () => {
  await node.end()
  await near.end()
})

const meeting = async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  return { anna, ben, room }
}

test('a large file arrives over a slow line that is cut again and again, and later messages don’t wait for it', async () => {
  const { anna, ben, room } = await meeting()
  const plan = randomBytes(300_000)
  const files = [{ name: 'plan.txt', type: '', bytes: plan }]
  // 300,000 bytes take at least 10 seconds at this speed, but the line is cut every 4 seconds. One
  // connection carries at most 120,000 bytes, so the file arrives only if sending continues where
  // it stopped.
  line.bytesPerSecond = 30_000
  const cutting = setInterval(() => line.cut(), 4000)
  const messageId = await anna.ask(core.queueMessage, { ...room, text: 'the plan', files, fallbackText: '' })
  const sending = anna.ask(core.sendQueued, { localId: messageId }).catch(() => {})
  const checking = setInterval(() => anna.ask(core.keepAlive, { waitSeconds: 3 }).catch(() => {}), 1000)
  await room.queue(anna, 'it takes a while')
  const flushing = anna.ask(core.flushOutbox)
  // The short message must be there alone at first: it was queued after the file and has overtaken
  // it.
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['it takes a while'])
  await Promise.all([sending, flushing])
  await expect.poll(() => anna.ask(core.outbox)).toEqual([])
  clearInterval(cutting)
  clearInterval(checking)
  line.bytesPerSecond = Number.POSITIVE_INFINITY
  expect(await room.texts(ben)).toEqual(['it takes a while', 'the plan'])
  const path = await ben.ask(core.saveFile, { ...room, messageId, fileIndex: 0, directory: ben.folder })
  expect(readFileSync(path).equals(plan)).toBe(true)
})

test('a large file arrives though its page is closed again and again', async () => {
  const { anna, ben, room } = await meeting()
  // The file needs at least 5 seconds at this speed, while each round below leaves the page open
  // for about 2.5. The upload has to continue across several openings of the page.
  line.bytesPerSecond = 60_000
  const files = [{ name: 'plan.txt', type: '', bytes: randomBytes(300_000) }]
  await anna.ask(core.queueMessage, { ...room, text: 'the plan', files, fallbackText: '' })
  const waiting = async () => {
    anna.close()
    await anna.open()
    await wait(2500)
    return anna.ask(core.outbox)
  }
  await expect.poll(waiting).toEqual([])
  line.bytesPerSecond = Number.POSITIVE_INFINITY
  expect(await room.texts(ben)).toEqual(['the plan'])
})

test('a page that reconnects over a slow line gets everything that was written in between', async () => {
  const { anna, ben, room } = await meeting()
  await room.texts(ben)
  ben.close()
  // Each text has about 3,900 characters, so the forty come to some 156,000. Uncompressed, they
  // need about 21 seconds at 7,500 bytes per second.
  for (let i = 0; i < 40; i++) await room.say(anna, `${i} ${'word '.repeat(780)}`)
  anna.close()
  line.bytesPerSecond = 7500
  await ben.open()
  // everything that a window asks in between waits behind the answers on the slow line
  const asking = setInterval(() => ben.ask(core.latency, room).catch(() => {}), 1000)
  await ben.ask(core.sync).finally(() => clearInterval(asking))
  line.bytesPerSecond = Number.POSITIVE_INFINITY
  expect(await room.texts(ben)).toHaveLength(40)
})

test('a connection that dies while the page signs in is given up, and the next one serves', async () => {
  const { anna, ben, room } = await meeting()
  line.passesOnlyFirst = true
  line.cut()
  await room.queue(anna, 'hello?')
  // Waits until the page has a connection again after the cut, so that the next check sees the
  // message while that connection is stuck.
  await expect.poll(() => line.hasConnections).toBe(true)
  // An empty error means that the message still waits and hasn't been given up.
  expect(await anna.ask(core.outbox)).toMatchObject([{ error: '' }])
  line.passesOnlyFirst = false
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['hello?'])
})

test('somebody in a call sees within seconds that the connection is dead, and continues on another one', async () => {
  const { anna, ben, room } = await meeting()
  const { communityId } = room
  const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
  const place = { communityId, channelId: await anna.ask(core.createVoiceChannel, lounge) }
  // A refusal becomes a string, so the poll tries again until Ben's page can join the new channel.
  await expect.poll(() => ben.ask(core.voiceJoin, place).then(() => 'in', String)).toBe('in')
  const isConnecting = async () => (await ben.ask(core.voiceStatus)).connecting
  await expect.poll(isConnecting).toBe(false)
  line.silence()
  // The order of these polls matters: first connected, then aware of the loss, then connected
  // again. Without the middle one, a page that never noticed the silence would pass.
  await expect.poll(isConnecting).toBe(true)
  await expect.poll(isConnecting).toBe(false)
  expect(await ben.ask(core.voiceStatus)).toMatchObject({ inVoice: true, endReason: '' })
})
