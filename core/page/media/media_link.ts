/** The page's socket for sound or pictures. If the connection is lost, it opens another one with a new ticket. */
import { type Packet, type PassedPacket, packetBytes, readPassed, Stream } from '../../protocol/media'
import { LineToNode } from './line_to_node'

/**
 * If more bytes than this wait in the socket, new packets are dropped. It is about a second of sound, which would come too
 * late.
 */
const mostUnsent = 8 * 1024
const firstPauseMs = 20
const longestPauseMs = 2000
/** A socket doesn't notice when its line is dead. After this many questions without any packet from the node it is replaced. */
const mostUnanswered = 2

export class MediaLink {
  #socket: WebSocket | undefined
  /** The data channel for sound, if the node has a port for it. Voice takes it only while `isInUse` is true. */
  #line: LineToNode | undefined
  #closed = false
  #pauseMs = firstPauseMs
  /** The last question. An answer to an earlier one is ignored. */
  #echo = { number: 0, answer: () => {} }
  /** How many questions were sent since the last packet from the node. */
  #unanswered = 0

  constructor(
    /** Gets the address for a connection. Each needs a new one, because a ticket is valid only once. */
    private readonly address: () => Promise<string>,
    private readonly receive: (packet: PassedPacket) => void,
    private readonly mostBytesUnsent = mostUnsent,
  ) {
    void this.#connect()
  }

  /** Called with every connection, including the first. */
  onConnected = () => {}

  /** Called when the line was found dead. Other connections to the same node probably are dead too. */
  onSilent = () => {}

  get isConnected() {
    return this.#socket?.readyState === WebSocket.OPEN
  }

  /** How many bytes wait in the socket. */
  get unsentBytes() {
    return this.#socket?.bufferedAmount ?? 0
  }

  send(packet: Packet) {
    if (this.#line?.isInUse) this.#line.send(packet)
    else this.#sendBySocket(packet)
  }

  /** Sends a question to the node. Resolves when it has come back, which may never happen. Undefined without a connection. */
  echo() {
    if (this.#socket && ++this.#unanswered > mostUnanswered) {
      this.renew()
      this.onSilent()
    }
    if (!this.isConnected) return undefined
    const number = this.#echo.number + 1
    return new Promise<void>((answer) => {
      this.#echo = { number, answer }
      const packet = { stream: Stream.echo, number, box: new Uint8Array() }
      if (this.#line?.isInUse) this.#line.send(packet)
      // always by the socket too, because the node closes one on which nothing arrives
      this.#sendBySocket(packet)
    })
  }

  /** Opens another socket without waiting until this one is closed: on a dead line that can take long. */
  renew() {
    const socket = this.#socket
    if (!socket) return
    this.#lost()
    socket.close()
  }

  close() {
    this.#closed = true
    this.#line?.close()
    this.#socket?.close()
  }

  async #connect() {
    try {
      const address = await this.address()
      if (this.#closed) return
      const socket = new WebSocket(address)
      socket.binaryType = 'arraybuffer'
      const isPresent = () => this.#socket === socket
      socket.onopen = () => {
        if (!isPresent()) return
        this.#pauseMs = firstPauseMs
        this.onConnected()
      }
      socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
        if (!isPresent()) return
        for (const packet of readPassed(new Uint8Array(data))) {
          if (packet.stream === Stream.line) this.#followLine(packet, new URL(address).hostname)
          else this.#handle(packet)
        }
      }
      socket.onclose = () => isPresent() && this.#lost()
      // a close event follows, which does the rest
      socket.onerror = () => {}
      this.#socket = socket
      this.#unanswered = 0
    } catch {
      this.#lost()
    }
  }

  #sendBySocket(packet: Packet) {
    if (this.isConnected && this.unsentBytes <= this.mostBytesUnsent) this.#socket?.send(packetBytes(packet))
  }

  #lost() {
    this.#socket = undefined
    this.#line?.close()
    this.#line = undefined
    if (this.#closed) return
    setTimeout(() => {
      if (!this.#closed) void this.#connect()
    }, this.#pauseMs)
    this.#pauseMs = Math.min(longestPauseMs, this.#pauseMs * 2)
  }

  #handle(packet: PassedPacket) {
    this.#unanswered = 0
    if (packet.stream !== Stream.echo) this.receive(packet)
    else if (packet.number === this.#echo.number) this.#echo.answer()
  }

  /** The node first sends the number of its port. Its later packets answer this page's offers. */
  #followLine(packet: PassedPacket, host: string) {
    if (packet.box.length > 0) return void this.#line?.applyAnswer(packet)
    this.#line?.close()
    this.#line = new LineToNode(
      host.replace(/^\[|\]$/g, ''),
      packet.number,
      (offer) => this.#socket?.send(packetBytes(offer)),
      (packet) => this.#handle(packet),
    )
  }
}
