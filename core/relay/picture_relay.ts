/**
 * Passes sealed pictures, and the sound that goes with them, on to those who watch. A viewer who reads too slowly misses
 * pictures until the next key picture. Other viewers aren't affected.
 */
import type { RawData, WebSocket } from 'ws'
import { fromNode, type Packet, type PassedPacket, passedBytes, readPacket, Stream } from '../protocol/media'
import type { SocketState } from './messages'
import { PacedSocket } from './paced_socket'
import { flowId, type Routes, type Watched } from './routes'
import { StreamLimits } from './stream_limits'

/** A packet that has waited for longer than this is left out. */
const longestWaitMs = 500
const askAgainMs = 1000
const pulseMs = 10_000

const hasPictures = (stream: number) => stream === Stream.screen || stream === Stream.camera

interface Waiting {
  readonly packet: PassedPacket
  readonly bytes: Uint8Array
  readonly since: number
}

class Viewer {
  readonly limits = new StreamLimits()
  readonly #line: PacedSocket
  readonly #queue: Waiting[] = []
  /** Streams that wait for a key picture, with the time when one was last asked for. */
  readonly #keyless = new Map<string, number>()

  constructor(
    readonly seat: number,
    readonly socket: WebSocket,
    private readonly askForKey: (watched: Watched) => void,
  ) {
    this.#line = new PacedSocket(socket, () => this.#continue())
  }

  /** Begins a stream, or continues it, with the next key picture. */
  begin(watched: Watched) {
    this.#keyless.set(flowId(watched), performance.now())
    this.askForKey(watched)
  }

  /** Sends what the node itself says, which is never left out. */
  sendNotice(bytes: Uint8Array) {
    this.#line.send(bytes)
  }

  pass(packet: PassedPacket, bytes: Uint8Array) {
    this.#queue.push({ packet, bytes, since: performance.now() })
    this.#continue()
  }

  #continue() {
    const now = performance.now()
    for (let [next] = this.#queue; next; [next] = this.#queue) {
      const isLate = now - next.since > longestWaitMs
      if (!isLate && !this.#line.isFree) return
      this.#queue.shift()
      if (hasPictures(next.packet.stream) ? this.#canShow(next.packet, isLate) : !isLate) this.#line.send(next.bytes)
    }
  }

  /** Whether a picture is in time, and the viewer has those that it builds on. */
  #canShow(packet: PassedPacket, isLate: boolean) {
    const name = flowId(packet)
    const askedAt = this.#keyless.get(name)
    // 0, so that the next picture that is in time asks for a key picture
    if (isLate) this.#keyless.set(name, askedAt ?? 0)
    else if (packet.isKey) this.#keyless.delete(name)
    else if (askedAt !== undefined && performance.now() - askedAt >= askAgainMs) this.begin(packet)
    return !this.#keyless.has(name)
  }
}

export class PictureRelay {
  /** By seat. */
  readonly #viewers = new Map<number, Viewer>()

  constructor(
    private readonly routes: Routes,
    private readonly reportState: (seat: number, state: SocketState) => void,
  ) {}

  /** Adds the socket of a seat, and closes its former one. */
  connect(socket: WebSocket, seat: number) {
    const viewer = new Viewer(seat, socket, (watched) => this.tellWatcherCount(watched))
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
      this.reportState(seat, 'lost')
    })
    this.reportState(seat, 'open')
    for (const stream of [Stream.camera, Stream.screen]) this.tellWatcherCount({ from: seat, stream })
    for (const watched of this.routes.receivedBy(seat)) if (hasPictures(watched.stream)) viewer.begin(watched)
  }

  /** Somebody begins to watch a stream, or can't decode it any more. */
  watch(watcher: number, watched: Watched) {
    this.#viewers.get(watcher)?.begin(watched)
  }

  /** Tells a page how many people watch its stream. The page then sends a key picture, or stops if nobody watches. */
  tellWatcherCount(watched: Watched) {
    const number = this.routes.receiversOf(watched).length
    const notice = { from: fromNode, stream: watched.stream, number, box: new Uint8Array() }
    this.#viewers.get(watched.from)?.sendNotice(passedBytes(notice))
  }

  leave(seat: number) {
    this.#viewers.get(seat)?.socket.terminate()
  }

  #receive({ seat, limits }: Viewer, message: RawData) {
    if (!(message instanceof Buffer) || message.length < 5) return
    const packet: Packet = readPacket(message)
    if (!limits.takes(packet)) return
    const passed = { ...packet, from: seat }
    const watchers = this.routes.receiversOf(passed)
    if (watchers.length === 0) return
    const bytes = passedBytes(passed)
    for (const watcher of watchers) this.#viewers.get(watcher)?.pass(passed, bytes)
  }
}
