/** A UDP proxy between a page and the node that simulates a bad connection: it loses, delays or blocks packets. */
import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { endAfterTests } from './ends'

const host = '127.0.0.1'

const bindToFreePort = async (socket: Socket) => {
  socket.bind(0, host)
  await once(socket, 'listening')
  return (socket.address() as AddressInfo).port
}

export const freeUdpPort = async () => {
  const socket = createSocket('udp4')
  const port = await bindToFreePort(socket)
  socket.close()
  return port
}

export class UdpLine {
  /** The share of packets that are lost, from 0 to 1. */
  loss = 0
  delayMs = 0
  isBlocked = false
  /** How many packets were passed on that are large enough to contain sound. */
  passedSoundPackets = 0
  blockedPackets = 0
  /** Pages connect to this port instead of the node's. */
  port = 0
  /** Towards the pages. */
  readonly #pageSocket = createSocket('udp4')
  /** Towards the node: one for each page, by the page's port. */
  readonly #nodeSockets = new Map<number, Socket>()

  static async open(nodePort: number) {
    const line = new UdpLine()
    line.#pageSocket.on('message', (message, { port }) => {
      const nodeSocket = line.#nodeSockets.get(port) ?? line.#openNodeSocket(port)
      line.#pass(message, () => nodeSocket.send(message, nodePort, host))
    })
    line.port = await bindToFreePort(line.#pageSocket)
    endAfterTests(() => line.end())
    return line
  }

  end() {
    this.isBlocked = true
    for (const socket of [this.#pageSocket, ...this.#nodeSockets.values()]) socket.close()
  }

  #openNodeSocket(port: number) {
    const nodeSocket = createSocket('udp4')
    nodeSocket.on('message', (message) => this.#pass(message, () => this.#pageSocket.send(message, port, host)))
    this.#nodeSockets.set(port, nodeSocket)
    return nodeSocket
  }

  #pass(message: Buffer, send: () => void) {
    if (this.isBlocked) this.blockedPackets++
    else if (Math.random() >= this.loss) {
      if (message.length > 150) this.passedSoundPackets++
      // delayed packets are dropped when the line ends
      if (this.delayMs > 0) setTimeout(() => this.isBlocked || send(), this.delayMs)
      else send()
    }
  }
}
