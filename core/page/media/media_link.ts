/** A page's socket for sound or pictures. One that is lost comes back by itself, with a new ticket. */
import { type Packet, type PassedPacket, packetBytes, readPassed, Stream } from '../../protocol/media'
import { LineToNode } from './line_to_node'

/** Sound that has waited a second to leave is too late. */
const mostUnsent = 8 * 1024
const firstPauseMs = 20
const longestPauseMs = 2000
/** A dead line says nothing: by so many questions without any word from the node it is known. */
const mostUnanswered = 2

export class MediaLink {
  #socket: WebSocket | undefined
  /** Where the node has a port for it, sound goes by this as long as it carries. */
  #line: LineToNode | undefined
  #closed = false
  #pauseMs = firstPauseMs
  /** The last one asked for; an earlier one that comes back after all says nothing. */
  #echo = { number: 0, answer: () => {} }
  /** How often the node was asked since it last said anything. */
  #unanswered = 0

  constructor(
    /** Where the node takes the socket; asked anew for each. */
    private readonly address: () => Promise<string>,
    private readonly receive: (packet: PassedPacket) => void,
    private readonly mostBytesUnsent = mostUnsent,
  ) {
    void this.#connect()
  }

  /** Called with every connection, the first one too. */
  onConnected = () => {}

  /** Called when the line was found dead: others to the same node are too. */
  onSilent = () => {}

  get isConnected() {
    return this.#socket?.readyState === WebSocket.OPEN
  }

  /** What was sent and hasn't left yet. */
  get unsentBytes() {
    return this.#socket?.bufferedAmount ?? 0
  }

  send(packet: Packet) {
    if (this.#line?.carries) this.#line.send(packet)
    else this.#sendBySocket(packet)
  }

  /** Is answered as soon as the node has sent a packet back, if ever. */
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
      if (this.#line?.carries) this.#line.send(packet)
      // the node gives up a socket by which nothing comes
      this.#sendBySocket(packet)
    })
  }

  /** Opens another socket without waiting for the end of this one, of which a dead line tells nothing. */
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
          else this.#take(packet)
        }
      }
      socket.onclose = () => isPresent() && this.#lost()
      // tells nothing that its close doesn't tell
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

  #take(packet: PassedPacket) {
    this.#unanswered = 0
    if (packet.stream !== Stream.echo) this.receive(packet)
    else if (packet.number === this.#echo.number) this.#echo.answer()
  }

  /** The node first names its port, then answers each offer. */
  #followLine(packet: PassedPacket, host: string) {
    if (packet.box.length > 0) return void this.#line?.take(packet)
    this.#line?.close()
    this.#line = new LineToNode(
      host.replace(/^\[|\]$/g, ''),
      packet.number,
      (offer) => this.#socket?.send(packetBytes(offer)),
      (packet) => this.#take(packet),
    )
  }
}
