/**
 * Passes sealed pictures, and the sound that goes with them, on to those who watch. A viewer who reads too slowly misses
 * pictures until the next key picture. Other viewers aren't affected.
 */
import type { RawData, WebSocket } from 'ws'
import { fromNode, type PassedPacket, passedBytes, readPacket, Stream } from '../protocol/media'
import type { SocketState } from './messages'
import { PacedSocket } from './paced_socket'
import { flowId, type Routes, type Watched } from './routes'
import { StreamLimits } from './stream_limits'

/**
 * A packet that has waited for longer than this is left out. Key pictures aren't: otherwise one stream could fill a slow line,
 * and the others would stand still.
 */
const longestWaitMs = 500
const askAgainMs = 1000
const pingEveryMs = 10_000

const hasPictures = (stream: number) => stream === Stream.screen || stream === Stream.camera

interface Waiting {
  readonly packet: PassedPacket
  readonly bytes: Uint8Array
  readonly since: number
}

const hasWaitedTooLong = ({ packet, since }: Waiting, now: number) => !packet.isKey && now - since > longestWaitMs

/** Somebody's socket for pictures: it brings what they share, and takes what they watch. */
class Participant {
  readonly limits = new StreamLimits()
  readonly #line: PacedSocket
  #queue: Waiting[] = []
  #sortedOutAt = 0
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
    // nobody needs the pictures before a key picture
    if (packet.isKey) this.#queue = this.#queue.filter((one) => flowId(one.packet) !== flowId(packet))
    this.#queue.push({ packet, bytes, since: performance.now() })
    this.#continue()
  }

  #continue() {
    const now = performance.now()
    if (now - this.#sortedOutAt > longestWaitMs) this.#sortOut(now)
    for (let [next] = this.#queue; next; [next] = this.#queue) {
      const isLate = hasWaitedTooLong(next, now)
      if (!isLate && !this.#line.isFree) return
      this.#queue.shift()
      if (hasPictures(next.packet.stream) ? this.#takePicture(next.packet, isLate) : !isLate)
        this.#line.send(next.bytes)
    }
  }

  /**
   * Leaves out what is late behind a key picture: on a line that takes nothing it would fill the memory. The first late packet of
   * each stream stays, because it tells `#takePicture` that one is missing.
   */
  #sortOut(now: number) {
    this.#sortedOutAt = now
    const late = new Set<string>()
    this.#queue = this.#queue.filter((one) => {
      if (!hasWaitedTooLong(one, now)) return true
      const name = flowId(one.packet)
      const isFirst = !late.has(name)
      late.add(name)
      return isFirst
    })
  }

  /** Whether to send a picture: it is in time, and so were those that it builds on. Asks for a key picture if one is missing. */
  #takePicture(packet: PassedPacket, isLate: boolean) {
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
  readonly #participants = new Map<number, Participant>()

  constructor(
    private readonly routes: Routes,
    private readonly reportState: (seat: number, state: SocketState) => void,
  ) {}

  /** Adds the socket of a seat, and closes its former one. */
  connect(socket: WebSocket, seat: number) {
    // a page answers the count with a key picture
    const askForKey = (watched: Watched) => this.tellWatcherCount(watched)
    const participant = new Participant(seat, socket, askForKey)
    this.#participants.get(seat)?.socket.terminate()
    this.#participants.set(seat, participant)
    let answered = true
    // pages that only watch send nothing by themselves, so a dead connection is noticed only with pings
    const pulse = setInterval(() => {
      if (!answered) return socket.terminate()
      answered = false
      socket.ping()
    }, pingEveryMs)
    socket.on('error', () => socket.terminate())
    socket.on('pong', () => {
      answered = true
    })
    socket.on('message', (message) => this.#receive(participant, message))
    socket.on('close', () => {
      clearInterval(pulse)
      if (this.#participants.get(seat) !== participant) return
      this.#participants.delete(seat)
      this.reportState(seat, 'lost')
    })
    this.reportState(seat, 'open')
    // tells the page that this node confirms what has arrived; earlier versions don't
    participant.sendNotice(passedBytes({ from: fromNode, stream: Stream.arrived, number: 0, box: new Uint8Array() }))
    for (const stream of [Stream.camera, Stream.screen]) this.tellWatcherCount({ from: seat, stream })
    for (const watched of this.routes.receivedBy(seat)) if (hasPictures(watched.stream)) participant.begin(watched)
  }

  /** Somebody begins to watch a stream, or can't decode it any more. */
  watch(watcher: number, watched: Watched) {
    this.#participants.get(watcher)?.begin(watched)
  }

  /** Tells a page how many people watch its stream. The page then sends a key picture, or stops if nobody watches. */
  tellWatcherCount(watched: Watched) {
    const number = this.routes.receiversOf(watched).length
    const notice = { from: fromNode, stream: watched.stream, number, box: new Uint8Array() }
    this.#participants.get(watched.from)?.sendNotice(passedBytes(notice))
  }

  leave(seat: number) {
    this.#participants.get(seat)?.socket.terminate()
  }

  #receive(participant: Participant, message: RawData) {
    const { seat, limits } = participant
    const packet = message instanceof Buffer && readPacket(message)
    if (!packet || !limits.takes(packet)) return
    if (packet.stream === Stream.arrived) return participant.sendNotice(passedBytes({ ...packet, from: fromNode }))
    const passed = { ...packet, from: seat }
    const watchers = this.routes.receiversOf(passed)
    if (watchers.length === 0) return
    const bytes = passedBytes(passed)
    for (const watcher of watchers) this.#participants.get(watcher)?.pass(passed, bytes)
  }
}
