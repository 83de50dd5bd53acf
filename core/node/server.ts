/** Takes the pages' connections and hands their questions to the node. */
import { createServer } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import { answerLink } from '../../src/core_bridge/serve'
import { mediaPath } from '../protocol/media'
import type { Connection } from './connection'
import type { HomeNode } from './home_node'
import { answerHttp, type HttpPath } from './http'

const largestMessage = 2 * 1024 * 1024
/** Time to sign in before the connection is closed. */
const patienceMs = 10_000
/** Beyond these the one that waited longest has to go: whoever means to sign in has done so by then. */
const mostStrangers = 100

/** Who asks for more without reading the answers that wait has no use for them. */
const mostUnread = 32 * 1024 ** 2

/** Every host serves its page to its own machine. A website that is open beside it has no business here. */
const isPage = (origin: string | undefined) => !origin || /^http:\/\/127\.0\.0\.1(:\d+)?$/.test(origin)

export class NodeServer {
  readonly #server = createServer({ requestTimeout: patienceMs })
  readonly #connections = new Set<Connection>()
  readonly #strangers = new Set<Connection>()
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
    const verifyClient = ({ origin }: { origin?: string }) => isPage(origin)
    const sockets = new WebSocketServer({ server: this.#server, maxPayload: largestMessage, verifyClient })
    sockets.on('connection', (socket, { url = '' }) => {
      if (url.startsWith(mediaPath)) node.media.connect(socket, url.slice(mediaPath.length))
      else this.#greet(node, socket)
    })
  }

  #greet(node: HomeNode, socket: WebSocket) {
    const connection: Connection = {
      challenge: undefined,
      signedIn: undefined,
      feed: undefined,
      uploads: new Map(),
      close: () => socket.close(1008, 'log in first'),
    }
    const [first] = this.#strangers
    if (first && this.#strangers.size >= mostStrangers) {
      first.close()
      this.#strangers.delete(first)
    }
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
        socket.close(1002, 'not a request') // too short to name an operation
      }
    })
    socket.on('error', () => socket.close())
    socket.on('close', () => {
      clearTimeout(patience)
      this.#connections.delete(connection)
      this.#strangers.delete(connection)
      this.#idleSince = Date.now()
      node.leave(connection)
    })
  }
}
