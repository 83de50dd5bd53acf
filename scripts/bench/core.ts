/** The core with its node: how quick a message is, how many the node takes, what a long history and a large community cost. */
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { WebSocket, WebSocketServer } from 'ws'
import { randomBytes } from '../../core/model/keys'
import { Content, textContent } from '../../core/model/rows'
import { write } from '../../core/protocol/node_operations'
import * as core from '../../src/core_bridge/core'
import { encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { measure, median, timed } from './shared/measure'

const node = await TestNode.start()
const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')

/** Somebody without a screen: as many as are needed sign in quickly. */
const guest = async (joinAddress: string) => {
  const guest = await Stranger.to(node.address)
  await guest.join(joinAddress)
  return guest
}

const box = encode(Content, textContent('A message of usual length, as people write them.'))

const latency = async () => {
  const room = await Room.create(anna)
  await room.bring(anna, ben)
  await room.say(anna, 'first')
  const bare = await bareRoundTrip()
  const times: number[] = []
  for (let i = 0; i < 200; i++) {
    await new Promise((resolve) => setTimeout(resolve, 2))
    ben.events.length = 0
    const text = `message ${i}`
    times.push(
      await timed(async () => {
        const sending = room.say(anna, text)
        while (!ben.events.includes(room.communityId)) await new Promise((resolve) => setImmediate(resolve))
        await sending
      }),
    )
  }
  return median(times) / bare
}

const bareRoundTrip = async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  server.on('connection', (socket) => socket.on('message', (data) => socket.send(data)))
  await new Promise((resolve) => server.on('listening', resolve))
  const { port } = server.address() as { port: number }
  const socket = new WebSocket(`ws://127.0.0.1:${port}`)
  await new Promise((resolve) => socket.on('open', resolve))
  const times: number[] = []
  for (let i = 0; i < 500; i++) {
    times.push(
      await timed(
        () =>
          new Promise((resolve) => {
            socket.once('message', resolve)
            socket.send(randomBytes(400))
          }),
      ),
    )
  }
  socket.close()
  server.close()
  return median(times)
}

/** Messages as pages sign them, ready to be sent. */
const prepare = (room: Room, guests: readonly Stranger[], count: number) =>
  Promise.all(
    guests.map(async (guest) => {
      await guest.look()
      const writings = Array.from({ length: count / guests.length }, () => guest.seal(room, box))
      return { guest, writings: await Promise.all(writings) }
    }),
  )

const send = (prepared: Awaited<ReturnType<typeof prepare>>) =>
  Promise.all(
    prepared.map(async ({ guest, writings }) => {
      for (const writing of writings) await guest.links.call(node.address, write, writing)
    }),
  )

const guestsOf = async (room: Room, count: number) => {
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  const guests: Stranger[] = []
  while (guests.length < count)
    guests.push(...(await Promise.all(Array.from({ length: 50 }, () => guest(joinAddress)))))
  return guests
}

const leave = (guests: readonly Stranger[]) => Promise.all(guests.map(({ links }) => links.leave(node.address)))

const throughput = async () => {
  const room = await Room.create(anna, { encrypted: false })
  const guests = await guestsOf(room, 50)
  const count = 20_000
  const prepared = await prepare(room, guests, count)
  anna.close()
  const taken = await timed(() => send(prepared))
  await anna.open()
  await leave(guests)
  return plainInserts(count) / taken
}

/** What opening a channel costs when all of its history is on the device. */
const histories = async () => {
  const times: number[] = []
  for (const count of [1000, 10_000, 100_000]) {
    const room = await Room.create(anna, { encrypted: false })
    await room.bring(anna, ben)
    const guests = await guestsOf(room, 50)
    anna.close()
    ben.close()
    await send(await prepare(room, guests, count))
    await leave(guests)
    await Promise.all([anna.open(), ben.open()])
    while ((await room.lines(ben, count)).length < count);
    const opening: number[] = []
    for (let i = 0; i < 9; i++) {
      ben.close()
      await ben.open()
      await ben.ask(core.sync)
      opening.push(await timed(() => ben.ask(core.linesUpdate, { ...room, limit: 100, token: '' })))
    }
    times.push(median(opening))
  }
  const [short = 1, middle = 0, long = 0] = times
  return `${(middle / short).toFixed(1)} and ${(long / short).toFixed(1)}`
}

/** A new key for everybody's devices, against the next message under the same one. */
const surge = async () => {
  const room = await Room.create(anna)
  const guests = await guestsOf(room, 500)
  const first: number[] = []
  const next: number[] = []
  for (let i = 0; i < 5; i++) {
    guests.push(...(await guestsOf(room, 1)))
    await anna.ask(core.sync)
    first.push(await timed(() => room.say(anna, 'welcome')))
    next.push(await timed(() => room.say(anna, 'all of you')))
  }
  await leave(guests)
  return median(first) / median(next)
}

const plainInserts = (count: number) => {
  const source = new Database(join(node.folder, 'node.db'), { readonly: true })
  const schema = source
    .prepare<[], { sql: string }>("SELECT sql FROM sqlite_master WHERE tbl_name = 'rows' AND sql IS NOT NULL")
    .all()
  const rows = source.prepare('SELECT * FROM rows WHERE kind = 60 LIMIT ?').all(count)
  source.close()
  const target = new Database(join(node.folder, 'plain.db'))
  target.pragma('journal_mode = WAL')
  target.pragma('synchronous = FULL')
  for (const { sql } of schema) target.exec(sql)
  const insert = target.prepare('INSERT INTO rows VALUES (@scope, @kind, @id, @value, @sealed_with, @born, @changed)')
  const start = performance.now()
  for (let i = 0; i < rows.length; i += 50) {
    target.transaction(() => {
      for (const row of rows.slice(i, i + 50)) insert.run(row)
    })()
  }
  target.close()
  return performance.now() - start
}

await measure('from send until the other page has the message, against a bare round trip', latency)
await measure('messages a second from fifty people, against plain inserts of fifty a commit', throughput)
await measure('a write among 500 members just after somebody joined, against the next one', surge)
await measure('opening a channel of 10,000 and of 100,000 messages, against 1,000', histories)
await node.end()
