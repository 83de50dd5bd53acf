/*
 * Runs the sound relay behind a real WebSocket server, with guests whose seat is the path they
 * connect to. `route` tells the routes who speaks and who hears, guests send numbered packets, and
 * the tests compare what the others have received. Echo packets serve as markers: the relay
 * answers them to their sender alone, whatever the routes say, so an answer shows that everything
 * sent earlier on that socket has been handled. Routes, relay and guests are new for each test,
 * the server isn't.
 */
import { once } from 'node:events'
import { type AddressInfo, connect } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { upgradeRequest } from '../../tests/floods'
import { type PassedPacket, packetBytes, readPassed, Stream } from '../protocol/media'
import { socketLimits } from '../protocol/socket_limits'
import type { SocketState } from './messages'
import { Routes } from './routes'
import { SoundRelay } from './sound_relay'

let routes: Routes
let relay: SoundRelay
let server: WebSocketServer
let guests: TestHearer[]

beforeAll(async () => {
  server = new WebSocketServer({ port: 0, host: '127.0.0.1', ...socketLimits })
  server.on('connection', (socket, { url }) => relay.connect(socket, Number(url?.slice(1))))
  await once(server, 'listening')
})
beforeEach(() => {
  guests = []
  routes = new Routes()
  // Looks the guest up when the report comes, so a state is recorded only for somebody who is in
  // `guests` at that moment.
  relay = new SoundRelay(routes, (seat, state) => guests.find((guest) => guest.number === seat)?.states.push(state))
})
afterAll(() => {
  for (const socket of server.clients) socket.terminate()
  server.close()
})

/** Tells the relay that only the speakers are heard from now on, and only by the hearers. */
const route = (speakers: readonly TestHearer[] = guests, hearers: readonly TestHearer[] = guests) => {
  // With three guests, `route([ben, eve], [ada, ben])` gives 2 to [1] and 3 to [1, 2]. Ada keeps
  // her seat but has no flow, so nobody hears her.
  const flows = speakers.map(({ number: from }) => ({
    from,
    stream: Stream.voice,
    to: hearers.flatMap(({ number }) => (number === from ? [] : number)),
  }))
  return routes.update({ room: 'kitchen', seats: guests.map(({ number }) => number), flows })
}

class TestHearer {
  readonly states: SocketState[] = []
  readonly heard: PassedPacket[] = []
  readonly messages: number[] = []
  socket!: WebSocket

  constructor(readonly number: number) {}

  async connect() {
    const { port } = server.address() as AddressInfo
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/${this.number}`)
    this.socket.on('message', (message: Buffer) => {
      const packets = readPassed(message)
      // One entry for each message, so the length shows how well the relay has gathered packets.
      this.messages.push(packets.length)
      this.heard.push(...packets)
    })
    await once(this.socket, 'open')
  }

  send(number: number, stream: number = Stream.voice, length = 3) {
    this.socket.send(packetBytes({ stream, number, box: new Uint8Array(length).fill(this.number) }))
  }

  /** Waits until the relay has handled everything that was sent before. */
  async settled() {
    // A fresh number each time, so that the answer to an earlier echo isn't taken for this one.
    const number = this.#echoes++
    this.send(number, Stream.echo, 0)
    await expect
      .poll(() => this.heard.some((packet) => packet.stream === Stream.echo && packet.number === number))
      .toBe(true)
  }
  #echoes = 1

  get voices() {
    return this.heard.filter(({ stream }) => stream === Stream.voice).map(({ from, number }) => `${from}:${number}`)
  }
}

const gather = async (count: number) => {
  guests = Array.from({ length: count }, (_, i) => new TestHearer(i + 1))
  route()
  for (const guest of guests) await guest.connect()
  // After `gather(2)` the third place is empty, whatever the type says.
  return guests as [TestHearer, TestHearer, TestHearer]
}

test('everybody hears the others and not themselves, several of them in one message', async () => {
  const [ada, ben, eve] = await gather(3)
  for (let number = 1; number <= 30; number++) {
    ada.send(number)
    ben.send(number)
  }
  await expect.poll(() => eve.voices.length).toBe(60)
  // 60 packets in fewer than 20 messages: the relay has put several into one.
  expect(eve.messages.length).toBeLessThan(20)
  await expect.poll(() => ada.voices).toEqual(Array.from({ length: 30 }, (_, i) => `2:${i + 1}`))
  expect([...(eve.heard[0]?.box ?? [])]).toEqual([1, 1, 1])
})

test('people whom the node doesn’t list as speakers aren’t heard, and those it doesn’t list as hearers hear nothing', async () => {
  const [ada, ben, eve] = await gather(3)
  route([ben, eve], [ada, ben])
  ada.send(1)
  // The relay must have handled packet 1 before the routes change, or it would pass it on by the
  // new ones.
  await ada.settled()
  route([ada, ben, eve], [ada, ben])
  ada.send(2)
  await expect.poll(() => ben.voices).toEqual(['1:2'])
  await eve.settled()
  expect(eve.voices).toEqual([])
})

test('packets that are duplicates, too large, too many or unknown aren’t passed on', async () => {
  const [ada, ben] = await gather(2)
  // Of these only 5, 4 and 8 arrive. Number 4 comes late but is no duplicate, and 8 shows that the
  // socket has survived the rest.
  ada.send(5)
  ada.send(5)
  ada.send(4)
  ada.send(6, Stream.voice, 2000)
  ada.send(7, 99)
  ada.socket.send('rubbish')
  ada.socket.send(Buffer.from([1]))
  ada.send(8)
  await expect.poll(() => ben.voices).toEqual(['1:5', '1:4', '1:8'])
  // The limits start anew with each second, so a burst that runs into the next one gets two
  // allowances. The bound of 500 leaves room for that.
  for (let number = 100; number < 1100; number++) ada.send(number)
  await ada.settled()
  await ben.settled()
  expect(ben.voices.length).toBeLessThan(500)
})

test('a new socket replaces the former one of its seat, and somebody who leaves is disconnected', async () => {
  const [ada, ben] = await gather(2)
  const before = ada.socket
  await ada.connect()
  await once(before, 'close')
  // No 'lost' in between: when the former socket closes, the seat already belongs to the new one,
  // so the relay doesn't report it.
  expect(ada.states).toEqual(['open', 'open'])
  ada.send(1)
  await expect.poll(() => ben.voices).toEqual(['1:1'])

  // a page that doesn't read its socket doesn't notice a polite close
  ada.socket.pause()
  // Ada is taken out so that `route` finds her seat left, and put back before the socket closes,
  // so that her 'lost' is recorded.
  guests = [ben]
  for (const seat of route().leftSeats) relay.leave(seat)
  guests = [ada, ben]
  await expect.poll(() => ada.states.at(-1)).toBe('lost')
})

test('people who send only tiny messages, as many as they can, don’t hold up the voices of others', async () => {
  const ada = new TestHearer(1)
  await ada.connect()
  let received = 0
  // Added after Ada has connected, so only the messages of the flood are counted.
  server.on('connection', (socket) => socket.on('message', () => received++))
  const { port } = server.address() as AddressInfo
  const open = async (seat: number) => {
    const line = connect(port, '127.0.0.1').on('error', () => {})
    line.resume().write(upgradeRequest('').replace('GET /', `GET /${seat}`))
    // The first data is the answer to the upgrade request. Only then may messages follow.
    await once(line, 'data')
    return line
  }
  const flood = await Promise.all([2, 3, 4, 5, 6, 7, 8, 9, 10, 11].map(open))
  const message = Buffer.from([0x82, 0x81, 0, 0, 0, 0, 1])
  // `Buffer.alloc` repeats the message 300,000 times, so the ten lines write 3,000,000 messages
  // together.
  for (const line of flood) line.write(Buffer.alloc(300_000 * message.length, message))
  await ada.settled()
  // Ada's echo came back before even a third of the flood had been read.
  expect(received).toBeLessThan(1_000_000)
  for (const line of flood) line.destroy()
})
