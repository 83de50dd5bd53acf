/** Limits the memory for messages of which only a part has come, of all sockets together. */
import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'

export class Arriving {
  /** By socket, since its last complete message. */
  readonly #bytes = new Map<Socket, number>()
  #total = 0

  constructor(private readonly mostBytes: number) {}

  /** Counts what comes on a socket. If all together have too much, the one with the most is closed. */
  follow(socket: Socket, messages: WebSocket) {
    socket.on('data', ({ length }) => {
      this.#total += length
      this.#bytes.set(socket, (this.#bytes.get(socket) ?? 0) + length)
      if (this.#total > this.mostBytes) this.#closeLargest()
    })
    messages.on('message', () => this.#end(socket))
    messages.on('close', () => this.#end(socket))
  }

  #closeLargest() {
    const [largest] = [...this.#bytes].reduce((one, other) => (other[1] > one[1] ? other : one))
    this.#end(largest)
    largest.destroy()
  }

  #end(socket: Socket) {
    this.#total -= this.#bytes.get(socket) ?? 0
    this.#bytes.delete(socket)
  }
}
