/*
 * Runs the relay behind a real WebSocket server on the loopback address, with clients that share
 * and watch pictures. The server serves all tests, while routes, relay and the list of people are
 * new for each. The path of a connection names its seat, and viewers have to be connected before
 * they watch, because the relay passes over a seat without a socket. What comes back is unpacked
 * and kept per viewer, and the tests poll it, since it arrives some time after it was sent.
 */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ClientOptions, WebSocket, WebSocketServer } from 'ws'
import { heldBytes } from '../../tests/held_bytes'
import { fromNode, type PassedPacket, packetBytes, readPassed, Stream } from '../protocol/media'
import { socketLimits } from '../protocol/socket_limits'
import { PictureRelay } from './picture_relay'
import { Routes } from './routes'

let routes: Routes
let relay: PictureRelay
let people: TestViewer[]
let server: WebSocketServer

beforeAll(async () => {
  server = new WebSocketServer({ port: 0, host: '127.0.0.1', ...socketLimits })
  // Looks up `relay` only when somebody connects, so a connection reaches the relay of the running
  // test. The path `/3` gives seat 3.
  server.on('connection', (socket, { url }) => relay.connect(socket, Number(url?.slice(1))))
  await once(server, 'listening')
})
beforeEach(() => {
  people = []
  routes = new Routes()
  relay = new PictureRelay(routes, () => {})
})
afterAll(() => {
  for (const socket of server.clients) socket.terminate()
  server.close()
})

const portOf = (one: { address(): unknown }) => (one.address() as AddressInfo).port

/** A line of 300 kbit/s behind a proxy that takes everything at once. Returns its port. */
const slowLine = async () => {
  const proxy = createServer((viewer) => {
    const node = connect(portOf(server), '127.0.0.1')
    // What the relay has sent and the line hasn't let through yet. The backlog gathers here, so
    // the relay's own socket seems to take everything.
    let waiting = Buffer.alloc(0)
    node.on('data', (data) => {
      waiting = Buffer.concat([waiting, data])
    })
    // 300 kbit/s are 37.5 bytes per millisecond: a tick after 20 ms lets 750 bytes through, one
    // after 60 ms 2250.
    let sentAt = performance.now()
    const timer = setInterval(() => {
      // by the clock: a busy machine skips intervals, which would make the line slower
      const bytes = Math.round((performance.now() - sentAt) * 37.5)
      sentAt = performance.now()
      // If less is waiting than the tick allows, `subarray` stops at the end. The unused rest
      // isn't saved up for a later burst.
      viewer.write(waiting.subarray(0, bytes))
      waiting = waiting.subarray(bytes)
    }, 20)
    viewer.pipe(node)
    viewer.on('error', () => {})
    viewer.on('close', () => {
      clearInterval(timer)
      node.destroy()
      // Each slow line is for one viewer, and stops listening when that viewer has gone.
      proxy.close()
    })
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  return portOf(proxy)
}

class TestViewer {
  readonly watchers: number[] = []
  readonly packets: PassedPacket[] = []
  socket!: WebSocket

  constructor(readonly number: number) {
    // `watch` builds the seats and flows from this list, so it has to hold everybody in the test.
    people.push(this)
  }

  /**
   * May be called again after a lost connection: the socket is replaced, but the packets received
   * so far stay.
   */
  async connect(port = portOf(server), options: ClientOptions = {}) {
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/${this.number}`, options)
    this.socket.on('message', (message: Buffer) => this.packets.push(...readPassed(message)))
    await once(this.socket, 'open')
    return this
  }

  watch(from: TestViewer) {
    from.watchers.push(this.number)
    const flows = people.map(({ number, watchers }) => ({ from: number, stream: Stream.screen, to: watchers }))
    // Has to come before `relay.watch`, which sends the sharer the number of receivers. With the
    // old routes that could be 0, which `keyRequests` doesn't count.
    routes.update({ room: 'kitchen', seats: people.map(({ number }) => number), flows })
    relay.watch(this.number, { from: from.number, stream: Stream.screen })
  }

  show(number: number, { isKey = false, size = 3 } = {}) {
    this.socket.send(packetBytes({ stream: Stream.screen, number, isKey, box: new Uint8Array(size) }))
  }

  /** The numbers of the pictures that have arrived. */
  get shown() {
    return this.packets.filter(({ from }) => from !== fromNode).map(({ number }) => number)
  }

  /** How often the relay has asked for a key picture. */
  get keyRequests() {
    // A count above 0 asks for a key picture. The notices on connecting carry 0 while nobody
    // watches, so they're left out.
    return this.packets.filter(({ from, number }) => from === fromNode && number > 0).length
  }
}

test('a viewer who comes late begins with a key picture, for which the relay asks', async () => {
  const [ada, ben, eve] = [
    await new TestViewer(1).connect(),
    await new TestViewer(2).connect(),
    await new TestViewer(3).connect(),
  ]
  ben.watch(ada)
  await expect.poll(() => ada.keyRequests).toBe(1)
  ada.show(1, { isKey: true })
  ada.show(2)
  await expect.poll(() => ben.shown).toEqual([1, 2])
  eve.watch(ada)
  await expect.poll(() => ada.keyRequests).toBe(2)
  // Builds on pictures that Eve never got, so the relay keeps it from her and sends it to Ben
  // only. Picture 4 is a key picture, with which she can begin.
  ada.show(3)
  ada.show(4, { isKey: true })
  ada.show(5)
  await expect.poll(() => eve.shown).toEqual([4, 5])
  expect(ben.shown).toEqual([1, 2, 3, 4, 5])
  // after a lost connection a viewer continues with a key picture too
  ben.socket.terminate()
  // Nobody calls `watch` here: the routes still list Ben as a receiver, so connecting is enough to
  // make the relay ask Ada again.
  await ben.connect()
  await expect.poll(() => ada.keyRequests).toBe(3)
})

test('a viewer on a slow line misses pictures rather than seeing them late, and the others see all', async () => {
  const [ada, ben, eve] = [
    await new TestViewer(1).connect(),
    await new TestViewer(2).connect(await slowLine()),
    await new TestViewer(3).connect(),
  ]
  ben.watch(ada)
  eve.watch(ada)
  // Indexed by picture number. The 0 fills the place before picture 1.
  const shownAt = [0]
  const lateMs: number[] = []
  ben.socket.on('message', () => {
    // The listener added in `connect` runs first, so `shown` already includes the pictures of this
    // message.
    const number = ben.shown.at(-1)
    if (number) lateMs.push(performance.now() - (shownAt[number] ?? 0))
  })
  // Without waiting for the request, picture 1 wouldn't be a key picture, and nobody could begin
  // with it.
  await expect.poll(() => ada.keyRequests).toBeGreaterThan(0)
  let keyRequests = 0
  // 1.2 Mbit/s, four times as much as the slow line takes
  while (shownAt.length <= 100) {
    // Only a request that has come since the last picture makes a key picture. Its 20,000 bytes
    // alone take the slow line some 530 ms, the 6000 of another picture 160 ms, and one is shown
    // about every 40 ms.
    const isKey = ada.keyRequests > keyRequests
    keyRequests = ada.keyRequests
    ada.show(shownAt.length, { isKey, size: isKey ? 20_000 : 6000 })
    shownAt.push(performance.now())
    await new Promise((resolve) => setTimeout(resolve, 40))
  }
  await expect.poll(() => eve.shown).toEqual(shownAt.slice(1).map((_, i) => i + 1))
  // Also makes sure that there is something to compare: `Math.max` of nothing is `-Infinity`,
  // which would pass the next check.
  expect(lateMs.length).toBeGreaterThan(5)
  expect(Math.max(...lateMs)).toBeLessThan(1500)
  ben.socket.terminate()
})

test('on a slow line, somebody who watches two people sees both move', async () => {
  const [ada, cem, ben] = [
    await new TestViewer(1).connect(),
    await new TestViewer(2).connect(),
    await new TestViewer(3).connect(await slowLine()),
  ]
  ben.watch(ada)
  ben.watch(cem)
  // Requests are counted for each sharer, as the relay asks for the key pictures of each stream
  // separately.
  const sharing = [ada, cem].map((person) => ({ person, keyRequests: 0 }))
  for (let number = 1; number <= 150; number++) {
    for (const one of sharing) {
      const isKey = one.person.keyRequests > one.keyRequests
      one.keyRequests = one.person.keyRequests
      // 2000 bytes every 40 ms are 400 kbit/s for each sharer, so both together need more than
      // twice what the line carries.
      one.person.show(number, { isKey, size: isKey ? 20_000 : 2000 })
    }
    await new Promise((resolve) => setTimeout(resolve, 40))
  }
  const seen = sharing.map(({ person }) => ben.packets.filter(({ from }) => from === person.number).length)
  // The smaller count decides, so one stream can't make up for another that stands still.
  expect(Math.min(...seen)).toBeGreaterThan(2)
  ben.socket.terminate()
})

test('somebody who takes no pictures, and says only that they are there, doesn’t fill the memory with them', async () => {
  const ada = await new TestViewer(1).connect()
  const eve = await new TestViewer(2).connect(undefined, { autoPong: false })
  // Answers only pings without data, like those by which the relay notices dead connections. Pings
  // that carry data get no answer.
  eve.socket.on('ping', (number) => number.length === 0 && eve.socket.pong())
  eve.watch(ada)
  ada.show(1, { isKey: true, size: 100_000 })
  ada.show(2, { isKey: true })
  const before = heldBytes()
  let number = 2
  while (number < 100) {
    // Pictures 3 to 100 make 98 times 500,000 bytes, 49 MB in all, nearly five times what may
    // still be held at the end.
    ada.show(++number, { size: 500_000 })
    await new Promise((resolve) => setTimeout(resolve, 25))
  }
  const heldForEve = () => {
    // Each poll shows one more small picture, because passing one on gives the relay an occasion
    // to drop those that have waited too long.
    ada.show(++number)
    return heldBytes() - before
  }
  await expect.poll(heldForEve).toBeLessThan(10_000_000)
  // nor with what the node itself says, such as the answers to `Stream.arrived`
  for (let i = 0; i < 2000; i++) relay.tellWatcherCount({ from: eve.number, stream: Stream.screen })
  // Notices don't go through the queue from which late pictures are dropped, so here the
  // connection itself has to end.
  await expect.poll(() => eve.socket.readyState).toBe(WebSocket.CLOSED)
})
