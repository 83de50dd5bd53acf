/**
 * Passes sealed pictures, and the sound that goes with them, on to those who watch. Whoever reads too slowly misses pictures
 * until the next one that needs none before it; nobody else notices.
 */
import type { RawData, WebSocket } from 'ws'
import { fromNode, type Packet, type PassedPacket, passedBytes, readPacket, Stream } from '../protocol/media'
import { nameOf, type Routes, type Watched } from './audience'
import { Intakes } from './intake'
import type { SocketState } from './told'

/** A page that hasn't read everything for so long has fallen behind. */
const behindMs = 1000
const mostUnread = 8 * 1024 ** 2
/** So much is always under way. */
const littleUnread = 64 * 1024
const betweenAsksMs = 1000
const pulseMs = 10_000

const hasPictures = (stream: number) => stream === Stream.screen || stream === Stream.camera

class Viewer {
  readonly intakes = new Intakes()
  /** What waits for a key picture, and when one was asked for. */
  readonly #waiting = new Map<string, number>()
  #caughtUpAt = performance.now()

  constructor(
    readonly seat: number,
    readonly socket: WebSocket,
    private readonly askForKey: (watched: Watched) => void,
  ) {}

  /** Goes on, or begins, with a key picture. */
  begin(watched: Watched) {
    this.#waiting.set(nameOf(watched), performance.now())
    this.askForKey(watched)
  }

  pass(packet: PassedPacket, bytes: Uint8Array) {
    const isBehind = this.#isBehind()
    if (hasPictures(packet.stream)) {
      const name = nameOf(packet)
      const now = performance.now()
      if (isBehind) return this.#waiting.set(name, this.#waiting.get(name) ?? 0)
      const askedAt = this.#waiting.get(name)
      if (askedAt !== undefined && !packet.isKey) {
        if (now - askedAt >= betweenAsksMs) this.begin(packet)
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
  /** By the seats of their people. */
  readonly #lines = new Map<number, Viewer>()

  constructor(
    private readonly audience: Routes,
    private readonly tell: (seat: number, state: SocketState) => void,
  ) {}

  /** Takes somebody's socket; their earlier one has to go. */
  connect(socket: WebSocket, seat: number) {
    const line = new Viewer(seat, socket, (watched) => this.tellWatchers(watched))
    this.#lines.get(seat)?.socket.terminate()
    this.#lines.set(seat, line)
    let answered = true
    // whoever only watches says nothing by themselves
    const pulse = setInterval(() => {
      if (!answered) return socket.terminate()
      answered = false
      socket.ping()
    }, pulseMs)
    socket.on('error', () => socket.terminate())
    socket.on('pong', () => {
      answered = true
    })
    socket.on('message', (message) => this.#receive(line, message))
    socket.on('close', () => {
      clearInterval(pulse)
      if (this.#lines.get(seat) !== line) return
      this.#lines.delete(seat)
      this.tell(seat, 'lost')
    })
    this.tell(seat, 'open')
    for (const stream of [Stream.camera, Stream.screen]) this.tellWatchers({ from: seat, stream })
    for (const watched of this.audience.to(seat)) if (hasPictures(watched.stream)) line.begin(watched)
  }

  /** Somebody watches from now on, or has lost track. */
  watch(watcher: number, watched: Watched) {
    this.#lines.get(watcher)?.begin(watched)
  }

  /** Tells somebody who shares how many watch: they send a key picture, or nothing any more. */
  tellWatchers(watched: Watched) {
    const number = this.audience.of(watched).length
    const told = { from: fromNode, stream: watched.stream, number, box: new Uint8Array() }
    this.#lines.get(watched.from)?.socket.send(passedBytes(told))
  }

  leave(seat: number) {
    this.#lines.get(seat)?.socket.terminate()
  }

  #receive({ seat, intakes }: Viewer, message: RawData) {
    if (!(message instanceof Buffer) || message.length < 5) return
    const packet: Packet = readPacket(message)
    if (!intakes.takes(packet)) return
    const passed = { ...packet, from: seat }
    const watchers = this.audience.of(passed)
    if (watchers.length === 0) return
    const bytes = passedBytes(passed)
    for (const watcher of watchers) this.#lines.get(watcher)?.pass(passed, bytes)
  }
}
