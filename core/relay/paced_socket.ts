/** Sends no faster than the other side reads: in pieces, each followed by a ping, whose pong tells that it has arrived. */
import type { WebSocket } from 'ws'
import { LineRoom } from '../protocol/line_room'

/** Far more than wait on a slow line. An altered page that confirms nothing could fill the memory. */
const mostWaiting = 1000

export class PacedSocket {
  /** What is still to be sent. The first message may have been sent in part. */
  readonly #messages: Uint8Array[] = []
  readonly #room = new LineRoom()

  constructor(
    private readonly socket: WebSocket,
    private readonly onFree: () => void,
  ) {
    socket.on('pong', (number) => {
      this.#room.confirm(Number(number))
      this.#continue()
      if (this.isFree) this.onFree()
    })
  }

  /** Whether a message would be sent at once. */
  get isFree() {
    return this.#messages.length === 0 && !this.#room.isFull
  }

  send(message: Uint8Array) {
    if (this.#messages.push(message) > mostWaiting) return this.socket.terminate()
    this.#continue()
  }

  #continue() {
    for (let [message] = this.#messages; message && !this.#room.isFull; [message] = this.#messages) {
      const piece = message.subarray(0, this.#room.pieceBytes)
      const isLast = piece.length === message.length
      if (isLast) this.#messages.shift()
      else this.#messages[0] = message.subarray(piece.length)
      this.socket.send(piece, { fin: isLast })
      this.socket.ping(String(this.#room.add(piece.length)))
    }
  }
}
