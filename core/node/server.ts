/** Accepts the pages' connections, and passes their questions to the node. */
import { createServer, type IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { answerLink } from '../../src/core_bridge/serve'
import { mediaPath, picturesPath } from '../protocol/media'
import { socketLimits } from '../protocol/socket_limits'
import { clientAddress } from './client_address'
import type { Connection } from './connection'
import type { HomeNode } from './home_node'
import { answerHttp, type HttpPath } from './http'
import { type Share, Shares } from './shares'

/** How long a connection may take to sign in, or to send one request, before it is closed. */
const timeoutMs = 10_000
/** About how many bytes of memory a question takes beside its content, until its answer is sent. */
const questionBytes = 1024
const betweenChecksMs = 1000
/**
 * How much somebody may send before signing in, for which a profile and a few questions are enough. It is less than the 64 KB
 * that systems read at once, so a flood is cut off after the first read.
 */
const bytesFromStranger = 60 * 1024
const questionsFromStranger = 50

/**
 * Keeps out websites that people visit in their browsers. Velwyn's page is allowed, which every host serves to its own machine,
 * and so are programs: they send no origin.
 */
const isAllowed = (origin: string | undefined) => !origin || /^http:\/\/127\.0\.0\.1(:\d+)?$/.test(origin)

export class NodeServer {
  readonly #server = createServer({ requestTimeout: timeoutMs, connectionsCheckingInterval: betweenChecksMs })
  /** Sockets that haven't signed in. After a restart there may be thousands. */
  readonly #strangers = new Shares({ whole: 5000, each: 1000 })
  /** Sockets that have signed in. */
  readonly #pages = new Shares({ whole: 10_000, each: 50 })
  /** What each socket has of `#strangers`. */
  readonly #strangerShares = new WeakMap<Socket, Share>()
  /** Connections whose latest HTTP request isn't answered yet. */
  readonly #answering = new WeakSet<Socket>()
  #idleSince = Date.now()

  constructor() {
    this.#server.on('connection', (tcpSocket: Socket) => {
      const stranger = this.#strangers.share({ from: tcpSocket.remoteAddress ?? '' }, () => tcpSocket.destroy())
      this.#strangerShares.set(tcpSocket, stranger)
      tcpSocket.on('close', () => stranger.resize(0))
      stranger.resize(1)
    })
    const passShareToOrigin = (request: IncomingMessage) =>
      this.#strangerShares.get(request.socket)?.passTo({ from: clientAddress(request) })
    this.#server.on('request', passShareToOrigin)
    this.#server.on('upgrade', passShareToOrigin)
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
      const tcpSocket = request.socket
      // browsers and programs wait for an answer before they ask again; thousands of requests in one piece would hold up others
      if (this.#answering.has(tcpSocket)) return tcpSocket.destroy()
      this.#answering.add(tcpSocket)
      response.on('close', () => this.#answering.delete(tcpSocket))
      answerHttp(request, response, paths, node).catch((error) => {
        console.error(error)
        response.destroy()
      })
    })
    const sockets = new WebSocketServer({ noServer: true, ...socketLimits })
    this.#server.on('upgrade', (request: IncomingMessage, socket: Socket, head) => {
      const { url = '', headers } = request
      const media = [mediaPath, picturesPath].find((path) => url.startsWith(path))
      socket.on('error', () => socket.destroy())
      if (!isAllowed(headers.origin)) {
        socket.write('HTTP/1.1 403 Forbidden\r\n\r\n')
        socket.destroySoon()
      } else if (media) node.relay.passSocket(socket, request, url.slice(media.length))
      else sockets.handleUpgrade(request, socket, head, (opened) => this.#greet(node, opened, request))
    })
  }

  #greet(node: HomeNode, socket: WebSocket, request: IncomingMessage) {
    const tcpSocket = request.socket
    const from = clientAddress(request)
    const connection: Connection = {
      from,
      challenge: undefined,
      signedIn: undefined,
      feed: undefined,
      // not `close`: the other side could delay that, and keep the socket and its memory as long as it likes
      close: () => socket.terminate(),
    }
    const pageShare = this.#pages.share({ from }, connection.close)
    const memory = node.memory.share({ from }, connection.close)
    const timeout = setTimeout(connection.close, timeoutMs)
    const welcome = (accountId: string) => {
      clearTimeout(timeout)
      this.#strangerShares.get(tcpSocket)?.resize(0)
      memory.passTo({ from, accountId })
      pageShare.passTo({ from, accountId })
      pageShare.resize(1)
    }

    /** Of a question that is still arriving. */
    let arrivingBytes = 0
    /** Of questions whose answers the page hasn't read yet. They count also after it has disconnected. */
    let waitingBytes = 0
    let questions = 0
    const countMemory = () =>
      memory.resize(waitingBytes + (socket.readyState === socket.OPEN ? arrivingBytes + socket.bufferedAmount : 0))
    // a proxy may have used the socket for earlier requests
    const mostRead = tcpSocket.bytesRead + bytesFromStranger
    // runs before the library reads the data
    tcpSocket.prependListener('data', ({ length }) => {
      arrivingBytes += length
      if (!connection.signedIn && tcpSocket.bytesRead > mostRead) connection.close()
      countMemory()
    })
    tcpSocket.on('drain', countMemory)

    socket.on('message', async (message: Buffer) => {
      // disconnect only this page, since others may come from the same address
      if (!connection.signedIn && ++questions > questionsFromStranger) return connection.close()
      arrivingBytes = 0
      const size = questionBytes + message.length
      waitingBytes += size
      const end = () => {
        waitingBytes -= size
        countMemory()
      }
      try {
        const reply = await answerLink(message, (operation, args) => node.ask(operation, args, connection))
        const { signedIn } = connection
        if (signedIn && pageShare.size === 0 && socket.readyState === socket.OPEN) welcome(signedIn.accountId)
        socket.send(reply, end)
        countMemory()
      } catch {
        connection.close() // too short to name an operation
        end()
      }
    })
    socket.on('error', connection.close)
    socket.on('close', () => {
      clearTimeout(timeout)
      pageShare.resize(0)
      countMemory()
      this.#idleSince = Date.now()
      node.leave(connection)
    })
  }
}
