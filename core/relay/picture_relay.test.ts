import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { fromNode, type PassedPacket, packetBytes, readPassed, Stream } from '../protocol/media'
import { PictureRelay } from './picture_relay'
import { Routes } from './routes'

let routes: Routes
let relay: PictureRelay
let people: TestViewer[]
let server: WebSocketServer

beforeAll(async () => {
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  server.on('connection', (socket, { url }) => {
    const seat = Number(url?.slice(1))
    // the real amount differs from run to run, because the system buffers too
    const unread = () => people.find(({ number }) => number === seat)?.unread ?? 0
    Object.defineProperty(socket, 'bufferedAmount', { get: unread })
    relay.connect(socket, seat)
  })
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

class TestViewer {
  readonly watchers: number[] = []
  readonly got: PassedPacket[] = []
  /** How many bytes wait to be sent to this viewer. */
  unread = 0
  socket!: WebSocket

  constructor(readonly number: number) {
    people.push(this)
  }

  async come() {
    const { port } = server.address() as AddressInfo
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/${this.number}`)
    this.socket.on('message', (message: Buffer) => this.got.push(...readPassed(message)))
    await once(this.socket, 'open')
    return this
  }

  watch(from: TestViewer) {
    from.watchers.push(this.number)
    const flows = people.map(({ number, watchers }) => ({ from: number, stream: Stream.screen, to: watchers }))
    routes.update({ room: 'kitchen', seats: people.map(({ number }) => number), flows })
    relay.watch(this.number, { from: from.number, stream: Stream.screen })
  }

  show(number: number, isKey = false) {
    this.socket.send(packetBytes({ stream: Stream.screen, number, isKey, box: new Uint8Array(3) }))
  }

  /** The numbers of the pictures that have arrived. */
  get seen() {
    return this.got.filter(({ from }) => from !== fromNode).map(({ number }) => number)
  }

  /** How often the relay has asked for a key picture. */
  get asked() {
    return this.got.filter(({ from, number }) => from === fromNode && number > 0).length
  }
}

test('a viewer who comes late begins with a key picture, for which the relay asks', async () => {
  const [ada, ben, eve] = [
    await new TestViewer(1).come(),
    await new TestViewer(2).come(),
    await new TestViewer(3).come(),
  ]
  ben.watch(ada)
  await expect.poll(() => ada.asked).toBe(1)
  ada.show(1, true)
  ada.show(2)
  await expect.poll(() => ben.seen).toEqual([1, 2])
  eve.watch(ada)
  await expect.poll(() => ada.asked).toBe(2)
  ada.show(3)
  ada.show(4, true)
  ada.show(5)
  await expect.poll(() => eve.seen).toEqual([4, 5])
  expect(ben.seen).toEqual([1, 2, 3, 4, 5])
  // after a lost connection a viewer continues with a key picture too
  ben.socket.terminate()
  await ben.come()
  await expect.poll(() => ada.asked).toBe(3)
})

test('a viewer who reads slowly misses pictures, and the others don’t', async () => {
  const [ada, ben, eve] = [
    await new TestViewer(1).come(),
    await new TestViewer(2).come(),
    await new TestViewer(3).come(),
  ]
  ben.watch(ada)
  eve.watch(ada)
  ada.show(1, true)
  await expect.poll(() => ben.seen).toEqual([1])
  ben.unread = 10 * 1024 ** 2
  ada.show(2)
  ada.show(3, true)
  await expect.poll(() => eve.seen).toEqual([1, 2, 3])
  ben.unread = 0
  // once ben has caught up, the relay asks for a key picture and continues with that
  const before = ada.asked
  let next = 3
  await expect
    .poll(() => {
      ada.show(++next)
      return ada.asked
    })
    .toBeGreaterThan(before)
  ada.show(++next, true)
  await expect.poll(() => ben.seen).toEqual([1, next])
})
