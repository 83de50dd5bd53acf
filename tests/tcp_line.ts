/** A TCP proxy between people and a node that simulates a bad connection: slow, cut off, or silent. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { endAfterTests } from './ends'

const host = '127.0.0.1'

export class TcpLine {
  /** The speed of each connection in each direction. */
  bytesPerSecond = Number.POSITIVE_INFINITY
  /** New connections pass the first data in each direction, then nothing more. */
  passesOnlyFirst = false
  /** Where the line leads. Set it before somebody connects. */
  nodePort = 0
  /** Shared by the connections that were opened since the last `silence`. */
  #traffic = { isStopped: false }
  readonly #server = createServer({ allowHalfOpen: true }, (socket) => this.#connectToNode(socket))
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

  get hasConnections() {
    return this.#sockets.size > 0
  }

  /** Closes the present connections. */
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

  #connectToNode(pageSocket: Socket) {
    const onlyFirst = this.passesOnlyFirst
    const traffic = this.#traffic
    const nodeSocket = connect(this.nodePort, host)
    for (const socket of [pageSocket, nodeSocket]) {
      this.#sockets.add(socket)
      socket.on('error', () => {})
      socket.on('close', () => {
        this.#sockets.delete(socket)
        // a silent connection doesn't report that the other end has closed
        if (onlyFirst || traffic.isStopped) return
        pageSocket.destroy()
        nodeSocket.destroy()
      })
    }
    this.#pass(pageSocket, nodeSocket, onlyFirst, traffic)
    this.#pass(nodeSocket, pageSocket, onlyFirst, traffic)
  }

  async #pass(from: Socket, to: Socket, onlyFirst: boolean, traffic: { readonly isStopped: boolean }) {
    try {
      let hasPassedFirst = false
      for await (const piece of from) {
        if ((onlyFirst && hasPassedFirst) || traffic.isStopped) continue
        hasPassedFirst = true
        // in small pieces, so that the data arrives evenly
        for (let at = 0; at < piece.length; at += 1024) {
          const part = piece.subarray(at, at + 1024)
          if (this.bytesPerSecond < Number.POSITIVE_INFINITY) await wait((part.length / this.bytesPerSecond) * 1000)
          to.write(part)
        }
      }
      if (!onlyFirst && !traffic.isStopped) to.end()
    } catch {
      to.destroy()
    }
  }
}
