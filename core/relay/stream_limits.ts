/** Limits what one socket may send in one stream: packets that are too many, too large, too old or duplicates are dropped. */
import { boundsOf, DuplicateFilter, type Packet, type StreamBounds } from '../protocol/media'

class StreamLimit {
  readonly #once = new DuplicateFilter()
  #second = 0
  #count = 0
  #bytes = 0

  constructor(private readonly bounds: StreamBounds) {}

  takes({ number, box }: Packet) {
    const { bounds } = this
    if (box.length > bounds.mostBytes) return false
    const second = Math.floor(performance.now() / 1000)
    if (second !== this.#second) {
      this.#second = second
      this.#count = 0
      this.#bytes = 0
    }
    // duplicates don't count towards the limits: a page may send the same packet over the socket and over the data channel
    if (!this.#once.accepts(number)) return false
    this.#count++
    this.#bytes += box.length
    return this.#count <= bounds.mostASecond && this.#bytes <= bounds.mostBytesASecond
  }
}

export class StreamLimits {
  readonly #byStream = new Map<number, StreamLimit>()

  takes(packet: Packet) {
    const bounds = boundsOf(packet.stream)
    if (!bounds) return false
    const limit = this.#byStream.get(packet.stream) ?? new StreamLimit(bounds)
    this.#byStream.set(packet.stream, limit)
    return limit.takes(packet)
  }
}
