/**
 * Answers HTTP requests of browsers and programs other than Velwyn's pages. Features add their paths in
 * `features/over_http.ts`.
 */
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import { clientAddress } from './client_address'
import type { HomeNode } from './home_node'
import type { Share } from './shares'

export interface HttpRequest {
  /** What follows the path, if that ends with "/". It isn't decoded. */
  readonly rest: string
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  /** Aborted when the client has disconnected, to end long answers. */
  readonly gone: AbortSignal
  /** Reads the body as text, and refuses one with more bytes. */
  body(mostBytes: number): Promise<string>
}

export interface HttpAnswer {
  /** 200 if it is left out. */
  readonly status?: number
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string | Uint8Array
}

export interface HttpPath {
  readonly method: 'GET' | 'POST'
  /** Such as "/join". A path that ends with "/", such as "/hooks/", includes everything below it. */
  readonly path: string
  answer(request: HttpRequest, node: HomeNode): HttpAnswer | Promise<HttpAnswer>
}

class TooLarge extends Error {}

const readBody = async (request: IncomingMessage, mostBytes: number, memory: Share) => {
  const pieces: Buffer[] = []
  let size = 0
  // don't close the connection here: the client has to get the answer that it has sent too much
  for await (const piece of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += piece.length
    if (size > mostBytes) throw new TooLarge()
    memory.resize(size)
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString()
}

const answerTo = async (
  request: IncomingMessage,
  gone: AbortSignal,
  memory: Share,
  paths: readonly HttpPath[],
  node: HomeNode,
) => {
  // not parsed as a URL: a request may contain anything here
  const [address = '', query] = (request.url ?? '').split('?', 2)
  const found = paths.filter(({ path }) => (path.endsWith('/') ? address.startsWith(path) : address === path))
  const method = request.method === 'HEAD' ? 'GET' : request.method
  const called = found.find((each) => each.method === method)
  if (!called) return { status: found.length > 0 ? 405 : 404 }
  const asked: HttpRequest = {
    rest: address.slice(called.path.length),
    query: new URLSearchParams(query),
    headers: request.headers,
    gone,
    body: (mostBytes) => readBody(request, mostBytes, memory),
  }
  // Programs share the node's time with pages. They have a line of their own, which pages at their address don't wait in.
  const who = { from: clientAddress(request), accountId: 'programs' }
  await node.turns.wait(who, gone)
  gone.throwIfAborted()
  return node.turns.spend(who, () => called.answer(asked, node))
}

export const answerHttp = async (
  request: IncomingMessage,
  response: ServerResponse,
  paths: readonly HttpPath[],
  node: HomeNode,
) => {
  const gone = new AbortController()
  // the path takes the place of an account, to tell programs at the same address apart
  const memory = node.memory.share({ from: clientAddress(request), accountId: request.url }, () => request.destroy())
  response.on('close', () => {
    gone.abort()
    memory.resize(0)
  })
  const { status, headers, body }: HttpAnswer = await answerTo(request, gone.signal, memory, paths, node).catch(
    (error): HttpAnswer => {
      if (error instanceof TooLarge) return { status: 413, headers: { Connection: 'close' } }
      if (!gone.signal.aborted) console.error(error)
      return { status: 500 }
    },
  )
  // the answer takes memory until the client has read it
  if (!gone.signal.aborted) memory.resize(body?.length ?? 0)
  response
    .writeHead(status ?? 200, {
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
      'X-Content-Type-Options': 'nosniff',
      ...headers,
    })
    .end(body)
}
