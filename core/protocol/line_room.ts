/**
 * Says whether a line has room for more, by how long the other side takes to confirm what it has got. A socket's
 * `bufferedAmount` can't tell that: a proxy and the system take megabytes, which then wait in front of a slow line and hold up
 * the voices there.
 */

/** If a piece takes this much longer than the fastest one, the line is full: a voice would have to wait as long. */
const lateMs = 100
const leastUnderWay = 4 * 1024
const mostUnderWay = 256 * 1024

interface Piece {
  readonly number: number
  /** The number of bytes sent up to its end. */
  readonly end: number
  readonly sentAt: number
  /** The number of bytes under way with it. */
  readonly underWay: number
}

export class LineRoom {
  #pieces: readonly Piece[] = []
  #count = 0
  #sent = 0
  #arrived = 0
  /** How many bytes may be under way. */
  #limit = 4 * leastUnderWay
  #quickestMs = Number.POSITIVE_INFINITY

  /** Half of what may be under way, so that the next piece is sent before the last has arrived. */
  get pieceBytes() {
    return this.#limit / 2
  }

  get isFull() {
    return this.#sent - this.#arrived > this.pieceBytes
  }

  /** Notes a piece that is being sent. Returns its number, with which the other side confirms it. */
  add(bytes: number) {
    this.#sent += bytes
    const piece = { end: this.#sent, sentAt: performance.now(), underWay: this.#sent - this.#arrived }
    this.#pieces = [...this.#pieces, { ...piece, number: ++this.#count }]
    return this.#count
  }

  /** The other side has got this piece, and all before it. */
  confirm(number: number) {
    const piece = this.#pieces.find((one) => one.number === number)
    if (!piece) return
    const tookMs = performance.now() - piece.sentAt
    this.#quickestMs = Math.min(this.#quickestMs, tookMs)
    const longestMs = this.#quickestMs + lateMs
    if (tookMs > longestMs) this.#limit = Math.max(leastUnderWay, Math.round((piece.underWay * longestMs) / tookMs))
    // only while the limit is used up: otherwise nothing shows that the line can take more
    else if (this.isFull) this.#limit = Math.min(mostUnderWay, this.#limit + piece.end - this.#arrived)
    this.#pieces = this.#pieces.filter((one) => one.number > number)
    this.#arrived = piece.end
  }
}
