/**
 * Passes sealed pictures, and the sound that goes with them, on to those who watch. Whoever reads too slowly misses pictures
 * until the next one that needs none before it; nobody else notices.
 */
import type { RawData, WebSocket } from 'ws'
import { fromNode, type Packet, passedBytes, readPacket, Stream } from '../protocol/media'
import { Intakes } from './intake'
import { Tickets } from './tickets'

/** One device in a call, as whoever runs the call sees it. */
export interface Onlooker {
  /** Names the person's packets. */
  readonly number: number
  /** Who gets a packet that this person sends now; nobody when they may not send it. */
  watchersOf(stream: number): readonly Onlooker[]
  /** What this person watches. */
  readonly watched: readonly Watched[]
  /** Its socket is there, or has gone. */
  came(): void
  went(): void
}

export interface Watched {
  readonly from: Onlooker
  readonly stream: number
}

/** A page that hasn't read everything for so long has fallen behind. */
const behindMs = 1000
const mostUnread = 8 * 1024 ** 2
/** So much is always under way. */
const littleUnread = 64 * 1024
const betweenAsksMs = 1000
const pulseMs = 10_000

const nameOf = ({ from, stream }: Watched) => `${from.number}.${stream}`

class Line {
  readonly intakes = new Intakes()
  /** What waits for a key picture, and when one was asked for. */
  readonly #waiting = new Map<string, number>()
  #caughtUpAt = performance.now()

  constructor(
    readonly onlooker: Onlooker,
    readonly socket: WebSocket,
    private readonly askForKey: (watched: Watched) => void,
  ) {}

  /** Goes on, or begins, with a key picture. */
  begin(watched: Watched) {
    this.#waiting.set(nameOf(watched), performance.now())
    this.askForKey(watched)
  }

  pass(watched: Watched, packet: Packet, bytes: Uint8Array) {
    const isBehind = this.#isBehind()
    if (watched.stream === Stream.screen || watched.stream === Stream.camera) {
      const name = nameOf(watched)
      const now = performance.now()
      if (isBehind) return this.#waiting.set(name, this.#waiting.get(name) ?? 0)
      const askedAt = this.#waiting.get(name)
      if (askedAt !== undefined && !packet.isKey) {
        if (now - askedAt >= betweenAsksMs) this.begin(watched)
        return
      }
      this.#waiting.delete(name)
    }
    if (!isBehind) this.socket.send(bytes)
  }

  #isBehind() {
    const { bufferedAmount } = this.socket
    const now = performance.now()
    if (bufferedAmount <= littleUnread) this.#caughtUpAt = now
    return bufferedAmount > mostUnread || now - this.#caughtUpAt > behindMs
  }
}

export class PictureRelay {
  readonly #tickets = new Tickets<Onlooker>()
  readonly #lines = new Map<Onlooker, Line>()

  ticketFor(onlooker: Onlooker) {
    return this.#tickets.give(onlooker)
  }

  /** Takes a socket that came with a ticket; the person's earlier one has to go. */
  connect(socket: WebSocket, ticket: string) {
    const onlooker = this.#tickets.take(ticket)
    socket.on('error', () => socket.terminate())
    if (!onlooker) return socket.terminate()
    const line = new Line(onlooker, socket, ({ from, stream }) => this.tellWatchers(from, stream))
    this.#lines.get(onlooker)?.socket.terminate()
    this.#lines.set(onlooker, line)
    let answered = true
    // whoever only watches says nothing by themselves
    const pulse = setInterval(() => {
      if (!answered) return socket.terminate()
      answered = false
      socket.ping()
    }, pulseMs)
    socket.on('pong', () => {
      answered = true
    })
    socket.on('message', (message) => this.#receive(line, message))
    socket.on('close', () => {
      clearInterval(pulse)
      if (this.#lines.get(onlooker) !== line) return
      this.#lines.delete(onlooker)
      onlooker.went()
    })
    onlooker.came()
    for (const stream of [Stream.camera, Stream.screen]) this.tellWatchers(onlooker, stream)
    for (const watched of onlooker.watched) line.begin(watched)
  }

  /** Somebody watches from now on. */
  begin(onlooker: Onlooker, watched: Watched) {
    this.#lines.get(onlooker)?.begin(watched)
  }

  /** Tells somebody who shares how many watch: they send a key picture, or nothing any more. */
  tellWatchers(onlooker: Onlooker, stream: number) {
    const number = onlooker.watchersOf(stream).length
    this.#lines.get(onlooker)?.socket.send(passedBytes({ from: fromNode, stream, number, box: new Uint8Array() }))
  }

  leave(onlooker: Onlooker) {
    this.#tickets.withdraw(onlooker)
    this.#lines.get(onlooker)?.socket.terminate()
  }

  #receive({ onlooker, intakes }: Line, message: RawData) {
    if (!(message instanceof Buffer) || message.length < 5) return
    const packet = readPacket(message)
    if (!intakes.takes(packet)) return
    const watched = { from: onlooker, stream: packet.stream }
    let bytes: Uint8Array | undefined
    for (const watcher of onlooker.watchersOf(packet.stream)) {
      bytes ??= passedBytes({ ...packet, from: onlooker.number })
      this.#lines.get(watcher)?.pass(watched, packet, bytes)
    }
  }
}
