/*
 * Lets guests talk through the relay over real WebSockets, with the ticket as the path of the URL.
 * One server serves all tests, but each test gets a new relay: the connection handler looks up
 * `relay` when a socket arrives, so it finds the current one.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { type PassedPacket, packetBytes, readPassed, Stream } from '../protocol/media'
import { MediaRelay, type Seat } from './media_relay'

let relay: MediaRelay
let server: WebSocketServer

beforeAll(async () => {
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  server.on('connection', (socket, { url }) => relay.connect(socket, url?.slice(1) ?? ''))
  await once(server, 'listening')
})
beforeEach(() => {
  relay = new MediaRelay()
})
afterAll(() => {
  for (const socket of server.clients) socket.terminate()
  server.close()
})

/**
 * Plays both sides: the seat that the relay questions, and the page at the other end of the
 * socket. The relay asks `maySend` as a packet arrives and `mayHear` as a message goes out, so
 * changing a flag works from the next packet or message on.
 */
class Guest implements Seat {
  readonly room = 'kitchen'
  muted = false
  deafened = false
  isConnected = false
  readonly heard: PassedPacket[] = []
  readonly messages: number[] = []
  socket!: WebSocket

  constructor(readonly number: number) {}

  maySend = () => !this.muted
  mayHear = () => !this.deafened
  came() {
    this.isConnected = true
  }
  went() {
    this.isConnected = false
  }

  /**
   * A refused ticket gets this far too: the socket opens first, and the relay ends it afterwards.
   */
  async come(ticket = relay.ticketFor(this)) {
    const { port } = server.address() as AddressInfo
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/${ticket}`)
    this.socket.on('message', (message: Buffer) => {
      const packets = readPassed(message)
      this.messages.push(packets.length)
      this.heard.push(...packets)
    })
    await once(this.socket, 'open')
  }

  send(number: number, stream: number = Stream.voice, length = 3) {
    // The box is filled with the sender's number, so a hearer can tell whose content arrived.
    this.socket.send(packetBytes({ stream, number, box: new Uint8Array(length).fill(this.number) }))
  }

  /** Everything sent before has reached the node. */
  async settled() {
    // The relay handles a socket's packets in order and returns an echo to its sender alone. Each
    // echo needs a new number, since a repeated one would be dropped.
    const number = this.#echoes++
    this.send(number, Stream.echo, 0)
    await expect.poll(() => this.heard.some((packet) => packet.stream === 0 && packet.number === number)).toBe(true)
  }
  #echoes = 1

  get voices() {
    return this.heard.filter(({ stream }) => stream === Stream.voice).map(({ from, number }) => `${from}:${number}`)
  }
}

const gather = async (count: number) => {
  const guests = Array.from({ length: count }, (_, i) => new Guest(i + 1))
  for (const guest of guests) await guest.come()
  return guests as [Guest, Guest, Guest]
}

test('everybody hears the others and not themselves, several of them in one message', async () => {
  const [ada, ben, eve] = await gather(3)
  for (let number = 1; number <= 30; number++) {
    ada.send(number)
    ben.send(number)
  }
  await expect.poll(() => eve.voices.length).toBe(60)
  // Sixty packets arrive in far fewer messages, because the room collects what comes within 20 ms.
  expect(eve.messages.length).toBeLessThan(20)
  await expect.poll(() => ada.voices).toEqual(Array.from({ length: 30 }, (_, i) => `2:${i + 1}`))
  expect([...(eve.heard[0]?.box ?? [])]).toEqual([1, 1, 1])
})

test('the muted are not heard and the deafened hear nothing', async () => {
  const [ada, ben, eve] = await gather(3)
  ada.muted = true
  eve.deafened = true
  ada.send(1)
  // Permission is checked on arrival, so packet 1 must have been handled before the guest is
  // unmuted.
  await ada.settled()
  ada.muted = false
  ada.send(2)
  await expect.poll(() => ben.voices).toEqual(['1:2'])
  // The room serves its listeners in one go, so anything meant for this guest would have been sent
  // before her echo.
  await eve.settled()
  expect(eve.voices).toEqual([])
})

test('what is repeated, too large, too much or unknown goes nowhere', async () => {
  const [ada, ben] = await gather(2)
  ada.send(5)
  ada.send(5)
  // A late number still counts if it is new: 4 is passed on after 5, while the second 5 is not.
  ada.send(4)
  ada.send(6, Stream.voice, 2000)
  ada.send(7, 99)
  ada.socket.send('rubbish')
  ada.socket.send(Buffer.from([1]))
  // This one arriving shows that the bad messages didn't cost the guest the connection.
  ada.send(8)
  await expect.poll(() => ben.voices).toEqual(['1:5', '1:4', '1:8'])
  for (let number = 100; number < 1100; number++) ada.send(number)
  await ada.settled()
  await ben.settled()
  expect(ben.voices.length).toBeLessThan(500)
})

test('a ticket opens one socket; whoever comes back is the same, and whoever left stays out', async () => {
  const [ada, ben] = await gather(2)
  const closed = async (ticket: string) => {
    const stranger = new Guest(9)
    await stranger.come(ticket)
    // 1006 is what a socket reports when it ended without a closing handshake, as after
    // `terminate`.
    const [code] = await once(stranger.socket, 'close')
    return code
  }
  const ticket = relay.ticketFor(ada)
  // `come` replaces the guest's socket, so the old one is kept here to watch it close.
  const before = ada.socket
  await ada.come(ticket)
  await once(before, 'close')
  expect(await closed(ticket)).toBe(1006)
  // The old socket's end must not call `went`, because a newer listener has taken its place by
  // then.
  expect(ada.isConnected).toBe(true)
  ada.send(1)
  await expect.poll(() => ben.voices).toEqual(['1:1'])

  const late = relay.ticketFor(ada)
  // a page that doesn't read hears of no goodbye
  ada.socket.pause()
  // Leaving withdraws the unused ticket and cuts the socket without waiting for the page to reply.
  relay.leave(ada)
  await expect.poll(() => ada.isConnected).toBe(false)
  expect(await closed(late)).toBe(1006)
})
