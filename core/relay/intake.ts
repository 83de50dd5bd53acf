/** What one socket sends of one stream: never more, larger or older packets than are needed. */
import { boundsOf, OnceEach, type Packet } from '../protocol/media'

class Intake {
  readonly #once = new OnceEach()
  #second = 0
  #count = 0
  #bytes = 0

  takes({ stream, number, box }: Packet) {
    const bounds = boundsOf(stream)
    if (!bounds || box.length > bounds.mostBytes) return false
    const second = Math.floor(performance.now() / 1000)
    if (second !== this.#second) {
      this.#second = second
      this.#count = 0
      this.#bytes = 0
    }
    // what comes again, by either way, isn't more than was made
    if (!this.#once.take(number)) return false
    this.#count++
    this.#bytes += box.length
    return this.#count <= bounds.mostASecond && this.#bytes <= bounds.mostBytesASecond
  }
}

export class Intakes {
  readonly #intakes = new Map<number, Intake>()

  takes(packet: Packet) {
    if (!boundsOf(packet.stream)) return false
    const intake = this.#intakes.get(packet.stream) ?? new Intake()
    this.#intakes.set(packet.stream, intake)
    return intake.takes(packet)
  }
}
