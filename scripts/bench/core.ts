/**
 * The core with its node: how fast a message arrives, how many messages the node takes, and how much slower a long history is.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import Database from 'better-sqlite3'
import { WebSocket } from 'ws'
import { randomBytes } from '../../core/model/keys'
import { Content, message, textContent } from '../../core/model/rows'
import { write } from '../../core/protocol/node_operations'
import * as core from '../../src/core_bridge/core'
import { encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { writeMany } from './shared/history'
import { atLeast, atMost, measure, median, printStep, timed } from './shared/measure'

const node = await TestNode.start()
const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')

const inviteTo = (room: Room) => anna.ask(core.createInvite, { ...room, validDays: 1 })

/** Starts the server of `echo.mjs`, for comparison. `echo` sends it a message and waits for the answer. */
const bareServer = async () => {
  const server = new Worker(join(import.meta.dirname, 'core/echo.mjs'), { workerData: join(node.folder, 'echo') })
  const [port] = await once(server, 'message')
  const socket = new WebSocket(`ws://127.0.0.1:${port}`)
  await once(socket, 'open')
  const echo = async () => {
    socket.send(randomBytes(400))
    await once(socket, 'message')
  }
  const end = () => {
    socket.close()
    server.postMessage('')
  }
  return { echo, end }
}

/** The time until another page has a message, as a multiple of the bare server's answer. */
const latency = async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'first')
  const { echo, end } = await bareServer()
  const receivedByBen = async () => {
    ben.events.length = 0
    const sending = room.say(anna, 'A message of usual length, as people write them.')
    while (!ben.events.includes(room.communityId)) await new Promise((resolve) => setImmediate(resolve))
    await sending
  }
  const bareMs: number[] = []
  const coreMs: number[] = []
  // in turns, so that the load of the machine is the same for both
  for (let i = 0; i < 200; i++) {
    bareMs.push(await timed(echo))
    coreMs.push(await timed(receivedByBen))
  }
  end()
  return [median(coreMs) / median(bareMs), `${median(coreMs).toFixed(1)} ms`] as const
}

/**
 * How many messages the node takes while fifty people send at the same time, as a share of what SQLite alone could insert. The
 * messages were signed before.
 */
const throughput = async () => {
  const [people, each] = [50, 200]
  const room = await Room.create(anna, { encrypted: false })
  const joinAddress = await inviteTo(room)
  const content = encode(Content, textContent('A message of usual length, as people write them.'))
  const prepared = await Promise.all(
    Array.from({ length: people }, async () => {
      const guest = await Stranger.create(node.address)
      await guest.join(joinAddress)
      await guest.resync()
      return { guest, writings: await Promise.all(Array.from({ length: each }, () => guest.seal(room, content))) }
    }),
  )
  // their pages run in this process, and would read all the messages meanwhile
  for (const person of [anna, ben]) person.close()
  const tookMs = await timed(() =>
    Promise.all(
      prepared.map(async ({ guest, writings }) => {
        for (const writing of writings) await guest.links.call(node.address, write, writing)
      }),
    ),
  )
  for (const { guest } of prepared) await guest.links.disconnect(node.address)
  for (const person of [anna, ben]) await person.open()
  const count = people * each
  return [plainInsertsMs(count) / tookMs, `${((count / tookMs) * 1000).toFixed(0)} a second`] as const
}

/** How long SQLite alone takes to insert the same messages, fifty in each transaction. */
const plainInsertsMs = (count: number) => {
  const source = new Database(join(node.folder, 'node.db'), { readonly: true })
  const schema = source
    .prepare<[], { sql: string }>("SELECT sql FROM sqlite_master WHERE tbl_name = 'rows' AND sql IS NOT NULL")
    .all()
  const rows = source.prepare('SELECT * FROM rows WHERE kind = ? LIMIT ?').all(message.number, count)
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

/** How long it takes to open a channel of `count` messages, which are all on the device. */
const openingMs = async (count: number) => {
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben)
  const joinAddress = await inviteTo(room)
  ben.close()
  await writeMany(node, joinAddress, count)
  await ben.open()
  printStep(`copying ${count.toLocaleString('en')} messages`)
  while ((await room.lines(ben, count)).length < count);
  const times: number[] = []
  for (let i = 0; i < 9; i++) {
    ben.close()
    await ben.open()
    await ben.ask(core.sync)
    times.push(await timed(() => ben.ask(core.linesUpdate, { ...room, limit: 100, token: '' })))
  }
  return median(times)
}

await measure('from sending until another page has the message, against a bare server', atMost(20), latency)
await measure('messages a second from fifty people, against plain inserts of fifty a commit', atLeast(0.03), throughput)
await measure('opening a channel of 30,000 messages, against 1,000', atMost(2), async () => {
  const short = await openingMs(1000)
  return (await openingMs(30_000)) / short
})
await node.end()
