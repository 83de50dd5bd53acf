/**
 * Passes sealed sound on between the people of a room. It hears nothing; it decides whose packets go out, and how many.
 * Every 20 ms at most each hearer gets one message with all that came from the others.
 */
import type { RawData, WebSocket } from 'ws'
import { type Bytes, joined } from '../model/keys'
import { fromNode, type Packet, passedBytes, readPacket, Stream } from '../protocol/media'
import { Intakes } from './intake'
import { Tickets } from './tickets'
import type { LineToPage, VoicePort } from './voice_port'

/** One device's place in a room, as whoever runs the room sees it. */
export interface Seat {
  readonly room: string
  /** By this the others tell whose packets they get. */
  readonly number: number
  maySend(stream: number): boolean
  mayHear(): boolean
  /** Its socket is there. */
  came(): void
  /** Its socket has gone. One that was lost may come back with a new ticket; one whose page was closed won't. */
  went(forGood: boolean): void
}

/** What a browser says when it closes a page. */
const goingAway = 1001
const betweenMessagesMs = 20
/** Pages measure the way every few seconds: one that doesn't has lost the connection, whatever the system says. */
const silenceMs = 15_000
/** A page that reads too slowly misses sound, rather than hearing it late. */
const mostUnread = 64 * 1024

class Listener {
  readonly intakes = new Intakes()
  /** The other way to the same page. */
  #line: LineToPage | undefined

  constructor(
    readonly seat: Seat,
    readonly socket: WebSocket,
  ) {}

  send(bytes: Bytes) {
    if (this.#line?.carries) this.#line.send(bytes)
    else if (this.socket.bufferedAmount <= mostUnread) this.socket.send(bytes)
  }

  changeLine(line: LineToPage | undefined) {
    this.#line?.close()
    this.#line = line
  }
}

class Room {
  readonly listeners = new Map<number, Listener>()
  #waiting: { readonly from: number; readonly bytes: Uint8Array }[] = []
  #timer: NodeJS.Timeout | undefined
  #lastSent = 0

  pass(from: number, bytes: Uint8Array) {
    this.#waiting.push({ from, bytes })
    if (this.#timer) return
    const wait = this.#lastSent + betweenMessagesMs - performance.now()
    if (wait <= 0) this.#send()
    else this.#timer = setTimeout(() => this.#send(), wait)
  }

  #send() {
    this.#timer = undefined
    this.#lastSent = performance.now()
    const packets = this.#waiting
    this.#waiting = []
    for (const listener of this.listeners.values()) {
      const others = packets.filter(({ from }) => from !== listener.seat.number)
      if (others.length > 0 && listener.seat.mayHear()) listener.send(joined(...others.map(({ bytes }) => bytes)))
    }
  }
}

export class MediaRelay {
  readonly #tickets = new Tickets<Seat>()
  readonly #rooms = new Map<string, Room>()
  /** Where the node has one, pages are told of it and may come that way too. */
  voicePort: VoicePort | undefined

  /** Lets the device of a seat open one socket soon. */
  ticketFor(seat: Seat) {
    return this.#tickets.give(seat)
  }

  /** Takes a socket that came with a ticket; a seat's earlier one has to go. */
  connect(socket: WebSocket, ticket: string) {
    const seat = this.#tickets.take(ticket)
    socket.on('error', () => socket.terminate())
    if (!seat) return socket.terminate()
    const room = this.#rooms.get(seat.room) ?? new Room()
    this.#rooms.set(seat.room, room)
    const listener = new Listener(seat, socket)
    room.listeners.get(seat.number)?.socket.terminate()
    room.listeners.set(seat.number, listener)
    const patience = setTimeout(() => socket.terminate(), silenceMs)
    socket.on('message', (message) => {
      patience.refresh()
      this.#receive(room, listener, message)
    })
    socket.on('close', (code) => {
      clearTimeout(patience)
      listener.changeLine(undefined)
      if (room.listeners.get(seat.number) !== listener) return
      room.listeners.delete(seat.number)
      if (room.listeners.size === 0) this.#rooms.delete(seat.room)
      seat.went(code === goingAway)
    })
    seat.came()
    if (this.voicePort) {
      const { number } = this.voicePort
      socket.send(passedBytes({ from: fromNode, stream: Stream.line, number, box: new Uint8Array() }))
    }
  }

  /** Whoever leaves a room hears nothing more of it, and can't come back with a ticket from before. */
  leave(seat: Seat) {
    this.#tickets.withdraw(seat)
    const listener = this.#rooms.get(seat.room)?.listeners.get(seat.number)
    // a polite close would let a changed page speak on until it answers
    if (listener?.seat === seat) listener.socket.terminate()
  }

  #receive(room: Room, listener: Listener, message: RawData) {
    if (!(message instanceof Buffer) || message.length < 5) return
    const packet = readPacket(message)
    if (packet.stream === Stream.line) this.#openLine(room, listener, packet)
    else this.#take(room, listener, packet)
  }

  /** The socket says whose line it is; one that is closing opens none. */
  #openLine(room: Room, listener: Listener, offer: Packet) {
    const { socket, intakes } = listener
    if (!this.voicePort || socket.readyState !== socket.OPEN || !intakes.takes(offer)) return
    const accepted = this.voicePort.accept(offer.box, (packet) => this.#take(room, listener, packet))
    if (!accepted) return
    listener.changeLine(accepted.line)
    const { number, stream } = offer
    socket.send(passedBytes({ from: fromNode, stream, number, box: accepted.answer }))
  }

  /** A packet counts once, by whichever way it came. */
  #take(room: Room, listener: Listener, packet: Packet) {
    const { seat } = listener
    if (!listener.intakes.takes(packet)) return
    const passed = { ...packet, from: seat.number }
    if (packet.stream === Stream.echo) listener.send(passedBytes(passed))
    else if (seat.maySend(packet.stream)) room.pass(seat.number, passedBytes(passed))
  }
}
