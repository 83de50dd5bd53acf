/** A bad line between people and a node: slow, cut off, or silent without a word. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { endsWithTests } from './ends'

const host = '127.0.0.1'

export class TcpLine {
  /** Each way, for each connection. */
  bytesPerSecond = Number.POSITIVE_INFINITY
  /** Connections that begin now are silent once they stand. */
  isDead = false
  nodePort = 0
  /** What the connections of now have in common. */
  #present = { isSilent: false }
  readonly #server = createServer({ allowHalfOpen: true }, (socket) => this.#join(socket))
  readonly #sockets = new Set<Socket>()

  static async open() {
    const line = new TcpLine()
    line.#server.listen(0, host)
    await once(line.#server, 'listening')
    endsWithTests(() => line.end())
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

  /** From now on nothing passes on any of the present connections, and nobody hears of their end. */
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
        // nobody hears of the end of a dead one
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
        // as it trickles in, not all at once at the end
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
