/**
 * Sends no faster than the other side reads. `bufferedAmount` can't tell that: a proxy and the system take megabytes, which
 * then wait in front of a slow line and hold up the voices there. So messages are sent in pieces, each followed by a ping. Its
 * pong tells that the piece has arrived, and how long it took.
 */
import type { WebSocket } from 'ws'

/** If a piece takes this much longer than the fastest one, the line is full: a voice would have to wait as long. */
const lateMs = 100
const leastUnderWay = 4 * 1024
const mostUnderWay = 256 * 1024

interface Piece {
  /** The number of bytes sent up to its end. */
  readonly end: number
  readonly sentAt: number
  /** The number of bytes under way with it. */
  readonly underWay: number
}

export class PacedSocket {
  /** What is still to be sent. The first message may have been sent in part. */
  readonly #messages: Uint8Array[] = []
  #pieces: readonly Piece[] = []
  #sent = 0
  #arrived = 0
  /** How many bytes may be under way. A piece has half of it, so that the next one is sent before the last has arrived. */
  #limit = 4 * leastUnderWay
  #quickestMs = Number.POSITIVE_INFINITY

  constructor(
    private readonly socket: WebSocket,
    private readonly onFree: () => void,
  ) {
    socket.on('pong', (end) => this.#confirm(Number(end)))
  }

  /** Whether a message would be sent at once. */
  get isFree() {
    return this.#messages.length === 0 && !this.#isFull
  }

  send(message: Uint8Array) {
    this.#messages.push(message)
    this.#continue()
  }

  get #isFull() {
    return this.#sent - this.#arrived > this.#limit / 2
  }

  #continue() {
    for (let [message] = this.#messages; message && !this.#isFull; [message] = this.#messages) {
      const piece = message.subarray(0, this.#limit / 2)
      const isLast = piece.length === message.length
      if (isLast) this.#messages.shift()
      else this.#messages[0] = message.subarray(piece.length)
      this.#sent += piece.length
      const underWay = this.#sent - this.#arrived
      this.#pieces = [...this.#pieces, { end: this.#sent, sentAt: performance.now(), underWay }]
      this.socket.send(piece, { fin: isLast })
      this.socket.ping(String(this.#sent))
    }
  }

  #confirm(end: number) {
    const piece = this.#pieces.find((one) => one.end === end)
    if (!piece) return
    const tookMs = performance.now() - piece.sentAt
    this.#quickestMs = Math.min(this.#quickestMs, tookMs)
    const longestMs = this.#quickestMs + lateMs
    if (tookMs > longestMs) this.#limit = Math.max(leastUnderWay, Math.round((piece.underWay * longestMs) / tookMs))
    // only while the limit is used up: otherwise nothing shows that the line can take more
    else if (this.#isFull) this.#limit = Math.min(mostUnderWay, this.#limit + end - this.#arrived)
    this.#pieces = this.#pieces.filter((one) => one.end > end)
    this.#arrived = end
    this.#continue()
    if (this.isFree) this.onFree()
  }
}
