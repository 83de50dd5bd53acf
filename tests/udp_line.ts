/** A UDP proxy between a page and the node that simulates a bad connection: it loses, delays or blocks packets. */
import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { endAfterTests } from './ends'

const host = '127.0.0.1'

const bound = async (socket: Socket) => {
  socket.bind(0, host)
  await once(socket, 'listening')
  return (socket.address() as AddressInfo).port
}

/** A free UDP port. */
export const freeUdpPort = async () => {
  const socket = createSocket('udp4')
  const port = await bound(socket)
  socket.close()
  return port
}

export class UdpLine {
  /** The share of packets that are lost, from 0 to 1. */
  loss = 0
  delayMs = 0
  isBlocked = false
  /** The number of packets passed that are large enough to contain sound. */
  soundPassed = 0
  blocked = 0
  port = 0
  readonly #front = createSocket('udp4')
  /** Sockets towards the node, one for each client, by the client's port. */
  readonly #behind = new Map<number, Socket>()

  static async to(nodePort: number) {
    const line = new UdpLine()
    line.#front.on('message', (message, { port }) => {
      const behind = line.#behind.get(port) ?? line.#open(port)
      line.#pass(message, () => behind.send(message, nodePort, host))
    })
    line.port = await bound(line.#front)
    endAfterTests(() => line.end())
    return line
  }

  end() {
    this.isBlocked = true
    for (const socket of [this.#front, ...this.#behind.values()]) socket.close()
  }

  #open(port: number) {
    const behind = createSocket('udp4')
    behind.on('message', (message) => this.#pass(message, () => this.#front.send(message, port, host)))
    this.#behind.set(port, behind)
    return behind
  }

  #pass(message: Buffer, send: () => void) {
    if (this.isBlocked) this.blocked++
    else if (Math.random() >= this.loss) {
      if (message.length > 150) this.soundPassed++
      // delayed packets are dropped when the line ends
      if (this.delayMs > 0) setTimeout(() => this.isBlocked || send(), this.delayMs)
      else send()
    }
  }
}
