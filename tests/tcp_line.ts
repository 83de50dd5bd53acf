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
  isDead = false
  nodePort = 0
  /** Shared by all present connections: whether they are silent. */
  #present = { isSilent: false }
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
    this.#present.isSilent = true
    this.#present = { isSilent: false }
  }

  end() {
    this.cut()
    this.#server.close()
  }

  #join(near: Socket) {
    const dies = this.isDead
    const life = this.#present
    const far = connect(this.nodePort, host)
    for (const socket of [near, far]) {
      this.#sockets.add(socket)
      socket.on('error', () => {})
      socket.on('close', () => {
        this.#sockets.delete(socket)
        // a silent connection doesn't report that the other end has closed
        if (dies || life.isSilent) return
        near.destroy()
        far.destroy()
      })
    }
    this.#pass(near, far, dies, life)
    this.#pass(far, near, dies, life)
  }

  async #pass(from: Socket, to: Socket, dies: boolean, life: { readonly isSilent: boolean }) {
    try {
      let isSilent = false
      for await (const piece of from) {
        if (isSilent || life.isSilent) continue
        isSilent = dies
        // in small pieces, so that the data arrives evenly
        for (let at = 0; at < piece.length; at += 1024) {
          const some = piece.subarray(at, at + 1024)
          if (this.bytesPerSecond < Number.POSITIVE_INFINITY) await wait((some.length / this.bytesPerSecond) * 1000)
          to.write(some)
        }
      }
      if (!dies && !life.isSilent) to.end()
    } catch {
      to.destroy()
    }
  }
}
