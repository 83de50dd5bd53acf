/** Takes the pages' connections and hands their questions to the node. */
import { createServer, type IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { answerLink } from '../../src/core_bridge/serve'
import { mediaPath, picturesPath } from '../protocol/media'
import type { Connection } from './connection'
import type { HomeNode } from './home_node'
import { answerHttp, type HttpPath } from './http'

const largestMessage = 2 * 1024 * 1024
/** Time to sign in before the connection is closed. */
const patienceMs = 10_000
/** Beyond these one has to go, of those who have the most: a flood from somewhere keeps nobody else out. */
const mostStrangers = 1000
/** Signing in takes less: a profile, and a few questions. */
const mostFromStranger = 64 * 1024

/** Who asks for more without reading the answers that wait has no use for them. */
const mostUnread = 32 * 1024 ** 2

/** Every host serves its page to its own machine. A website that is open beside it has no business here. */
const isPage = (origin: string | undefined) => !origin || /^http:\/\/127\.0\.0\.1(:\d+)?$/.test(origin)

/** Where a connection comes from; a proxy on this machine says it. */
const originOf = ({ socket, headers }: IncomingMessage) => {
  const address = socket.remoteAddress ?? ''
  const isProxy = /^(::ffff:)?127\.|^::1$/.test(address)
  return (
    (isProxy &&
      String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim()) ||
    address
  )
}

class Strangers {
  readonly #byOrigin = new Map<string, Set<Connection>>()
  size = 0

  add(connection: Connection) {
    const others = this.#byOrigin.get(connection.from) ?? new Set()
    this.#byOrigin.set(connection.from, others.add(connection))
    this.size++
  }

  delete(connection: Connection) {
    const others = this.#byOrigin.get(connection.from)
    if (!others?.delete(connection)) return
    this.size--
    if (others.size === 0) this.#byOrigin.delete(connection.from)
  }

  dismissOne() {
    let most: Set<Connection> = new Set()
    for (const some of this.#byOrigin.values()) if (some.size > most.size) most = some
    const [first] = most
    if (!first) return
    this.delete(first)
    first.close()
  }
}

export class NodeServer {
  readonly #server = createServer({ requestTimeout: patienceMs })
  readonly #connections = new Set<Connection>()
  /** Who hasn't signed in, by where they come from, and who waited longest first. */
  readonly #strangers = new Strangers()
  #idleSince = Date.now()

  /** How long nobody has been signed in, in milliseconds. */
  get idleMs() {
    return this.#connections.size > this.#strangers.size ? 0 : Date.now() - this.#idleSince
  }

  /** False when the port is another program's. */
  listen(port: number, host: string) {
    return new Promise<boolean>((resolve, reject) => {
      this.#server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      )
      this.#server.listen(port, host, () => resolve(true))
    })
  }

  serve(node: HomeNode, paths: readonly HttpPath[]) {
    this.#server.on('request', (request, response) => {
      answerHttp(request, response, paths, node).catch((error) => {
        console.error(error)
        response.destroy()
      })
    })
    const sockets = new WebSocketServer({ noServer: true, maxPayload: largestMessage })
    this.#server.on('upgrade', (request: IncomingMessage, socket: Socket, head) => {
      const { url = '', headers } = request
      const media = [mediaPath, picturesPath].find((path) => url.startsWith(path))
      socket.on('error', () => socket.destroy())
      if (!isPage(headers.origin)) socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      else if (media) node.relay.take(socket, request, url.slice(media.length))
      else sockets.handleUpgrade(request, socket, head, (opened) => this.#greet(node, opened, request))
    })
  }

  #greet(node: HomeNode, socket: WebSocket, request: IncomingMessage) {
    const connection: Connection = {
      from: originOf(request),
      challenge: undefined,
      signedIn: undefined,
      feed: undefined,
      uploads: new Map(),
      // whoever is asked politely may keep the socket, and what they have sent, for as long as they like
      close: () => socket.terminate(),
    }
    if (this.#strangers.size >= mostStrangers) this.#strangers.dismissOne()
    this.#connections.add(connection)
    this.#strangers.add(connection)
    const patience = setTimeout(() => {
      if (!connection.signedIn) connection.close()
    }, patienceMs)
    socket.on('message', async (message: Buffer) => {
      if (socket.bufferedAmount > mostUnread) return socket.terminate()
      try {
        const reply = await answerLink(message, (operation, args) => node.table.answer(operation, args, connection))
        if (connection.signedIn) this.#strangers.delete(connection)
        socket.send(reply)
      } catch {
        socket.terminate() // too short to name an operation
      }
    })
    const line = request.socket
    // a proxy may have used it before
    const mostRead = line.bytesRead + mostFromStranger
    const count = () => {
      if (connection.signedIn) line.off('data', count)
      else if (line.bytesRead > mostRead) socket.terminate()
    }
    line.on('data', count)
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      clearTimeout(patience)
      this.#connections.delete(connection)
      this.#strangers.delete(connection)
      this.#idleSince = Date.now()
      node.leave(connection)
    })
  }
}
