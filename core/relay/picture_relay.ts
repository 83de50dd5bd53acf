/**
 * Passes sealed pictures, and the sound that goes with them, on to those who watch. A viewer who reads too slowly misses
 * pictures until the next key picture. Other viewers aren't affected.
 */
import type { RawData, WebSocket } from 'ws'
import { fromNode, type Packet, type PassedPacket, passedBytes, readPacket, Stream } from '../protocol/media'
import type { SocketState } from './messages'
import { nameOf, type Routes, type Watched } from './routes'
import { StreamLimits } from './stream_limits'

/** If a page hasn't read everything for this long, it has fallen behind. */
const behindMs = 1000
const mostUnread = 8 * 1024 ** 2
/** The page counts as having read everything if no more bytes than this are waiting. */
const littleUnread = 64 * 1024
const betweenAsksMs = 1000
const pulseMs = 10_000

const hasPictures = (stream: number) => stream === Stream.screen || stream === Stream.camera

class Viewer {
  readonly limits = new StreamLimits()
  /** Streams that wait for a key picture, with the time when one was last asked for. */
  readonly #waiting = new Map<string, number>()
  #caughtUpAt = performance.now()

  constructor(
    readonly seat: number,
    readonly socket: WebSocket,
    private readonly askForKey: (watched: Watched) => void,
  ) {}

  /** Begins a stream, or continues it, with the next key picture. */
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
  /** By seat. */
  readonly #viewers = new Map<number, Viewer>()

  constructor(
    private readonly routes: Routes,
    private readonly tell: (seat: number, state: SocketState) => void,
  ) {}

  /** Adds the socket of a seat, and closes its former one. */
  connect(socket: WebSocket, seat: number) {
    const viewer = new Viewer(seat, socket, (watched) => this.tellWatchers(watched))
    this.#viewers.get(seat)?.socket.terminate()
    this.#viewers.set(seat, viewer)
    let answered = true
    // pages that only watch send nothing by themselves, so a dead connection is noticed only with pings
    const pulse = setInterval(() => {
      if (!answered) return socket.terminate()
      answered = false
      socket.ping()
    }, pulseMs)
    socket.on('error', () => socket.terminate())
    socket.on('pong', () => {
      answered = true
    })
    socket.on('message', (message) => this.#receive(viewer, message))
    socket.on('close', () => {
      clearInterval(pulse)
      if (this.#viewers.get(seat) !== viewer) return
      this.#viewers.delete(seat)
      this.tell(seat, 'lost')
    })
    this.tell(seat, 'open')
    for (const stream of [Stream.camera, Stream.screen]) this.tellWatchers({ from: seat, stream })
    for (const watched of this.routes.to(seat)) if (hasPictures(watched.stream)) viewer.begin(watched)
  }

  /** Somebody begins to watch a stream, or can't decode it any more. */
  watch(watcher: number, watched: Watched) {
    this.#viewers.get(watcher)?.begin(watched)
  }

  /** Tells a page how many people watch its stream. The page then sends a key picture, or stops if nobody watches. */
  tellWatchers(watched: Watched) {
    const number = this.routes.of(watched).length
    const notice = { from: fromNode, stream: watched.stream, number, box: new Uint8Array() }
    this.#viewers.get(watched.from)?.socket.send(passedBytes(notice))
  }

  leave(seat: number) {
    this.#viewers.get(seat)?.socket.terminate()
  }

  #receive({ seat, limits }: Viewer, message: RawData) {
    if (!(message instanceof Buffer) || message.length < 5) return
    const packet: Packet = readPacket(message)
    if (!limits.takes(packet)) return
    const passed = { ...packet, from: seat }
    const watchers = this.routes.of(passed)
    if (watchers.length === 0) return
    const bytes = passedBytes(passed)
    for (const watcher of watchers) this.#viewers.get(watcher)?.pass(passed, bytes)
  }
}
