/** Accepts the pages' connections, and passes their questions to the node. */
import { createServer, type IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { answerLink } from '../../src/core_bridge/serve'
import { mediaPath, picturesPath } from '../protocol/media'
import { clientAddress } from './client_address'
import type { Connection } from './connection'
import type { HomeNode } from './home_node'
import { answerHttp, type HttpPath } from './http'
import { type Share, Shares } from './shares'

const largestMessage = 2 * 1024 * 1024
/** How long a connection may take to sign in, or to send one request, before it is closed. */
const timeoutMs = 10_000
const betweenChecksMs = 1000
/**
 * In bytes, before signing in. That takes less: a profile and a few questions. Systems read 64 KB at once, so somebody who
 * sends more is cut off after the first read.
 */
const mostFromStranger = 60 * 1024
const questionsFromStranger = 50

/**
 * Whether a connection comes from Velwyn's page, which every host serves to its own machine, and not from a website in a
 * browser.
 */
const isPage = (origin: string | undefined) => !origin || /^http:\/\/127\.0\.0\.1(:\d+)?$/.test(origin)

export class NodeServer {
  readonly #server = createServer({ requestTimeout: timeoutMs, connectionsCheckingInterval: betweenChecksMs })
  /** Sockets that haven't signed in, of which there may be thousands after a restart, and those of pages that have. */
  readonly #strangers = new Shares({ whole: 5000, each: 1000 })
  readonly #pages = new Shares({ whole: 10_000, each: 50 })
  readonly #lines = new WeakMap<Socket, Share>()
  /** Connections whose latest HTTP request isn't answered yet. */
  readonly #answering = new WeakSet<Socket>()
  #idleSince = Date.now()

  constructor() {
    this.#server.on('connection', (line: Socket) => {
      const stranger = this.#strangers.share({ from: line.remoteAddress ?? '' }, () => line.destroy())
      this.#lines.set(line, stranger)
      line.on('close', () => stranger.resize(0))
      stranger.resize(1)
    })
    const passShareToClient = (request: IncomingMessage) =>
      this.#lines.get(request.socket)?.passTo({ from: clientAddress(request) })
    this.#server.on('request', passShareToClient)
    this.#server.on('upgrade', passShareToClient)
  }

  /** For how many milliseconds nobody has been signed in. */
  get idleMs() {
    return this.#pages.size > 0 ? 0 : Date.now() - this.#idleSince
  }

  /** Resolves to false if another program uses the port. */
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
      const line = request.socket
      // browsers and programs wait for an answer before they ask again; thousands of requests in one piece would hold up others
      if (this.#answering.has(line)) return line.destroy()
      this.#answering.add(line)
      response.on('close', () => this.#answering.delete(line))
      answerHttp(request, response, paths, node).catch((error) => {
        console.error(error)
        response.destroy()
      })
    })
    // answer one message of a socket, then let others have their turn, even if it has sent a thousand
    const inTurns = { allowSynchronousEvents: false }
    const sockets = new WebSocketServer({ noServer: true, maxPayload: largestMessage, ...inTurns })
    this.#server.on('upgrade', (request: IncomingMessage, socket: Socket, head) => {
      const { url = '', headers } = request
      const media = [mediaPath, picturesPath].find((path) => url.startsWith(path))
      socket.on('error', () => socket.destroy())
      if (!isPage(headers.origin)) {
        socket.write('HTTP/1.1 403 Forbidden\r\n\r\n')
        socket.destroySoon()
      } else if (media) node.relay.passSocket(socket, request, url.slice(media.length))
      else sockets.handleUpgrade(request, socket, head, (opened) => this.#greet(node, opened, request))
    })
  }

  #greet(node: HomeNode, socket: WebSocket, request: IncomingMessage) {
    const line = request.socket
    const from = clientAddress(request)
    const connection: Connection = {
      from,
      challenge: undefined,
      signedIn: undefined,
      feed: undefined,
      // not `close`: the other side could delay that, and keep the socket and its memory as long as it likes
      close: () => socket.terminate(),
    }
    const share = this.#pages.share({ from }, connection.close)
    const memory = node.memory.share({ from }, connection.close)
    const timeout = setTimeout(connection.close, timeoutMs)
    const welcome = (accountId: string) => {
      clearTimeout(timeout)
      this.#lines.get(line)?.resize(0)
      memory.passTo({ from, accountId })
      share.passTo({ from, accountId })
      share.resize(1)
    }

    /**
     * Bytes of a question that is still arriving, and of questions that wait for their answers. The latter count also after the
     * page has disconnected.
     */
    let arriving = 0
    let waiting = 0
    let questions = 0
    const count = () =>
      memory.resize(waiting + (socket.readyState === socket.OPEN ? arriving + socket.bufferedAmount : 0))
    // a proxy may have used the socket for earlier requests
    const mostRead = line.bytesRead + mostFromStranger
    // runs before the library reads the data
    line.prependListener('data', ({ length }) => {
      arriving += length
      if (!connection.signedIn && line.bytesRead > mostRead) connection.close()
      count()
    })
    line.on('drain', count)

    socket.on('message', async (message: Buffer) => {
      // disconnect only this page, since others may come from the same address
      if (!connection.signedIn && ++questions > questionsFromStranger) return connection.close()
      arriving = 0
      waiting += message.length
      try {
        const reply = await answerLink(message, (operation, args) => node.ask(operation, args, connection))
        const { signedIn } = connection
        if (signedIn && share.size === 0 && socket.readyState === socket.OPEN) welcome(signedIn.accountId)
        socket.send(reply)
      } catch {
        connection.close() // too short to name an operation
      }
      waiting -= message.length
      count()
    })
    socket.on('error', connection.close)
    socket.on('close', () => {
      clearTimeout(timeout)
      share.resize(0)
      count()
      this.#idleSince = Date.now()
      node.leave(connection)
    })
  }
}
