/** A page's socket for sound or pictures. One that is lost comes back by itself, with a new ticket. */
import { type Packet, type PassedPacket, packetBytes, readPassed, Stream } from '../../protocol/media'

/** Sound that has waited a second to leave is too late. */
const mostUnsent = 8 * 1024
const firstPauseMs = 200
const longestPauseMs = 2000

export class MediaLink {
  #socket: WebSocket | undefined
  #closed = false
  #pauseMs = firstPauseMs
  /** The last one asked for; an earlier one that comes back after all says nothing. */
  #echo = { number: 0, answer: () => {} }

  constructor(
    /** Where the node takes the socket; asked anew for each. */
    private readonly address: () => Promise<string>,
    private readonly receive: (packet: PassedPacket) => void,
    private readonly mostBytesUnsent = mostUnsent,
  ) {
    void this.#connect()
  }

  get isConnected() {
    return this.#socket?.readyState === WebSocket.OPEN
  }

  /** What was sent and hasn't left yet. */
  get unsentBytes() {
    return this.#socket?.bufferedAmount ?? 0
  }

  send(packet: Packet) {
    if (this.isConnected && this.unsentBytes <= this.mostBytesUnsent) this.#socket?.send(packetBytes(packet))
  }

  /** Is answered as soon as the node has sent a packet back, if ever. */
  echo() {
    if (!this.isConnected) return undefined
    const number = this.#echo.number + 1
    return new Promise<void>((answer) => {
      this.#echo = { number, answer }
      this.send({ stream: Stream.echo, number, box: new Uint8Array() })
    })
  }

  close() {
    this.#closed = true
    this.#socket?.close()
  }

  async #connect() {
    try {
      const address = await this.address()
      if (this.#closed) return
      const socket = new WebSocket(address)
      socket.binaryType = 'arraybuffer'
      socket.onopen = () => {
        this.#pauseMs = firstPauseMs
      }
      socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => this.#take(new Uint8Array(data))
      socket.onclose = () => this.#lost()
      // tells nothing that its close doesn't tell
      socket.onerror = () => {}
      this.#socket = socket
    } catch {
      this.#lost()
    }
  }

  #lost() {
    if (this.#closed) return
    setTimeout(() => {
      if (!this.#closed) void this.#connect()
    }, this.#pauseMs)
    this.#pauseMs = Math.min(longestPauseMs, this.#pauseMs * 2)
  }

  #take(message: Uint8Array) {
    for (const packet of readPassed(message)) {
      if (packet.stream !== Stream.echo) this.receive(packet)
      else if (packet.number === this.#echo.number) this.#echo.answer()
    }
  }
}
