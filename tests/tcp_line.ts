/** A TCP proxy between people and a node that simulates a bad connection: slow, cut off, or silent. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { endAfterTests } from './ends'

const host = '127.0.0.1'

export class TcpLine {
  /** For each connection, and in each direction. */
  bytesPerSecond = Number.POSITIVE_INFINITY
  /** New connections pass the first data in each direction, then nothing more. */
  passesOnlyFirst = false
  nodePort = 0
  /** Shared by the connections that were opened since the last `silence`. */
  #traffic = { isStopped: false }
  readonly #server = createServer({ allowHalfOpen: true }, (socket) => this.#join(socket))
  readonly #sockets = new Set<Socket>()

  static async open() {
    const line = new TcpLine()
    line.#server.listen(0, host)
    await once(line.#server, 'listening')
    endAfterTests(() => line.end())
    return line
  }

  get address() {
    return `http://${host}:${(this.#server.address() as AddressInfo).port}`
  }

  get isUsed() {
    return this.#sockets.size > 0
  }

  cut() {
    for (const socket of this.#sockets) socket.destroy()
    this.#sockets.clear()
  }

  /** Stops all traffic on the present connections without closing them. New connections work. */
  silence() {
    this.#traffic.isStopped = true
    this.#traffic = { isStopped: false }
  }

  end() {
    this.cut()
    this.#server.close()
  }

  #join(near: Socket) {
    const onlyFirst = this.passesOnlyFirst
    const traffic = this.#traffic
    const far = connect(this.nodePort, host)
    for (const socket of [near, far]) {
      this.#sockets.add(socket)
      socket.on('error', () => {})
      socket.on('close', () => {
        this.#sockets.delete(socket)
        // a silent connection doesn't report that the other end has closed
        if (onlyFirst || traffic.isStopped) return
        near.destroy()
        far.destroy()
      })
    }
    this.#pass(near, far, onlyFirst, traffic)
    this.#pass(far, near, onlyFirst, traffic)
  }

  async #pass(from: Socket, to: Socket, onlyFirst: boolean, traffic: { readonly isStopped: boolean }) {
    try {
      let isOver = false
      for await (const piece of from) {
        if (isOver || traffic.isStopped) continue
        isOver = onlyFirst
        // in small pieces, so that the data arrives evenly
        for (let at = 0; at < piece.length; at += 1024) {
          const some = piece.subarray(at, at + 1024)
          if (this.bytesPerSecond < Number.POSITIVE_INFINITY) await wait((some.length / this.bytesPerSecond) * 1000)
          to.write(some)
        }
      }
      if (!onlyFirst && !traffic.isStopped) to.end()
    } catch {
      to.destroy()
    }
  }
}
