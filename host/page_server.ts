/**
 * Serves the application's page, to this machine only. All addresses contain secrets that are made at each start, and requests
 * from another origin or for another host name are refused.
 *
 * The browser first opens the entrance, which sets a cookie and redirects to the page. Without the cookie the page's address
 * doesn't work, so nobody can copy it from the window into another browser, whose developer tools would show what the PIN
 * protects.
 */
import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocket, WebSocketServer } from 'ws'
import { answerLink, type OperationTable } from '../src/core_bridge/serve'
import type { StartData } from '../src/platform/start_data'
import { isLink, longestLink } from './opened_links'
import { preloads } from './preloads'
import { StartProblem } from './system/start_problem'

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.woff2': 'font/woff2',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.wasm': 'application/wasm',
}

const policy = (nonce: string) =>
  [
    "default-src 'none'",
    // needed for the noise filter, which is WebAssembly: without this the microphone would be silent
    "script-src 'self' 'wasm-unsafe-eval'",
    `style-src 'self' 'nonce-${nonce}'`,
    "img-src 'self' blob: data:",
    "media-src 'self' blob:",
    "font-src 'self'",
    "connect-src 'self' ws: wss:",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ')

interface Options {
  /** The folder with the built page. */
  readonly pages: string
  readonly port: number
  /** Handlers get a signal that aborts when the calling page closes. */
  readonly operations: OperationTable<AbortSignal>
  /** Called with a link that another start of Velwyn has handed over. */
  openLink(link: string): void
  startData(styleNonce: string): StartData
}

const newSecret = () => randomBytes(16).toString('hex')

export class PageServer {
  readonly #entrancePath = `/${newSecret()}/`
  readonly #pagePath = `/${newSecret()}/`
  readonly #cookie = `velwyn=${newSecret()}`
  readonly #server = createServer((request, response) => {
    // the browser has closed the connection during the request
    this.#serve(request, response).catch(() => response.destroy())
  })
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 })
  #page: WebSocket | undefined
  #pageGone = new AbortController()

  constructor(private readonly options: Options) {}

  get port() {
    return (this.#server.address() as AddressInfo).port
  }

  get #host() {
    return `127.0.0.1:${this.port}`
  }

  get address() {
    return `http://${this.#host}${this.#entrancePath}`
  }

  async start() {
    const { port } = this.options
    await new Promise<void>((resolve, reject) => {
      this.#server.once('error', (error: NodeJS.ErrnoException) =>
        reject(
          error.code === 'EADDRINUSE'
            ? new StartProblem(`Port ${port} is in use by another program. Choose another one with VELWYN_PORT.`)
            : error,
        ),
      )
      this.#server.listen(port, '127.0.0.1', resolve)
    })
    this.#server.on('upgrade', (request, socket, head) => {
      if (!this.#hasOwnOrigin(request) || !this.#hasCookie(request) || request.url !== `${this.#pagePath}host`) {
        socket.destroy()
        return
      }
      this.#sockets.handleUpgrade(request, socket, head, (page) => this.#connect(page))
    })
  }

  /** Resolves when the page has been closed for 20 seconds. Reloading takes less. */
  async untilPageIsGone() {
    let secondsClosed = 0
    while (secondsClosed < 20) {
      await wait(1000)
      // before the first page has connected nothing counts, since a slow browser may need longer for that
      const isClosed = this.#page && this.#page.readyState !== WebSocket.OPEN
      secondsClosed = isClosed ? secondsClosed + 1 : 0
    }
  }

  close() {
    this.#pageGone.abort()
    this.#server.closeAllConnections()
    this.#server.close()
    this.#sockets.close()
  }

  /** Only one page can use the store at a time: a later one replaces the page before. */
  #connect(page: WebSocket) {
    this.#page?.close(4001, 'opened in another window')
    this.#pageGone.abort()
    this.#page = page
    this.#pageGone = new AbortController()
    const { operations } = this.options
    const gone = this.#pageGone
    page.on('message', async (message: Buffer) => {
      try {
        page.send(await answerLink(message, (operation, args) => operations.answer(operation, args, gone.signal)))
      } catch {
        page.close(1002, 'not a request') // too short to name an operation
      }
    })
    page.on('error', () => page.close())
    page.on('close', () => gone.abort())
  }

  #hasOwnOrigin({ headers }: IncomingMessage) {
    const { host, origin } = headers
    return host === this.#host && (origin === undefined || origin === `http://${this.#host}`)
  }

  #hasCookie({ headers }: IncomingMessage) {
    return (headers.cookie ?? '').split('; ').includes(this.#cookie)
  }

  async #serve(request: IncomingMessage, response: ServerResponse) {
    response.setHeader('Cache-Control', 'no-store')
    response.setHeader('X-Content-Type-Options', 'nosniff')
    response.setHeader('Referrer-Policy', 'no-referrer')
    // not parsed as a URL: a request line may contain anything, and the parser would throw
    const [path = ''] = (request.url ?? '').split('?')
    const wanted = `${request.method} ${path}`
    if (!this.#hasOwnOrigin(request)) {
      response.writeHead(403).end()
      return
    }
    if (wanted === `POST ${this.#entrancePath}link`) return this.#takeLink(request, response)
    if (wanted === `GET ${this.#entrancePath}`) {
      const cookie = `${this.#cookie}; Path=${this.#pagePath}; HttpOnly; SameSite=Lax`
      response.writeHead(302, { Location: this.#pagePath, 'Set-Cookie': cookie }).end()
      return
    }
    if (!wanted.startsWith(`GET ${this.#pagePath}`) || !this.#hasCookie(request)) {
      response.writeHead(403).end()
      return
    }
    const name = normalize(path.slice(this.#pagePath.length) || 'index.html')
    try {
      if (name.startsWith('..')) throw new Error('outside of the page')
      const content =
        name === 'index.html'
          ? await this.#indexPage(request, response)
          : await readFile(join(this.options.pages, name))
      response.writeHead(200, { 'Content-Type': types[extname(name)] ?? 'application/octet-stream' }).end(content)
    } catch {
      // the page is missing while an update is being built: the browser asks again after a second
      if (name === 'index.html')
        response.writeHead(503, { Refresh: '1', 'Content-Type': 'text/plain; charset=utf-8' }).end('Velwyn…')
      else response.writeHead(404).end()
    }
  }

  async #takeLink(request: IncomingMessage, response: ServerResponse) {
    let link = ''
    for await (const piece of request.setEncoding('utf8')) {
      link += piece
      if (link.length > longestLink) break
    }
    const isTaken = isLink(link)
    if (isTaken) this.options.openLink(link)
    // if no window is open, 404 tells the other start to open one
    response.writeHead(isTaken && this.#page?.readyState === WebSocket.OPEN ? 200 : 404).end()
  }

  async #indexPage({ headers }: IncomingMessage, response: ServerResponse) {
    const nonce = randomBytes(16).toString('base64')
    response.setHeader('Content-Security-Policy', policy(nonce))
    const page = await readFile(join(this.options.pages, 'index.html'), 'utf8')
    // "<" is written as an escape, so that no text can end the block
    const start = this.options.startData(nonce)
    const data = JSON.stringify(start).replaceAll('<', '\\u003c')
    const { environment, files, accountStored } = start
    const language = environment.VELWYN_LANGUAGE ?? files.language ?? headers['accept-language'] ?? ''
    const block = `<script type="application/json" id="start-data">${data}</script>`
    return page.replace('<!--start-data-->', () => block + preloads(this.options.pages, { language, accountStored }))
  }
}
