/**
 * What the node answers over http, to browsers and programs that are no page of Velwyn. Features join with a line in
 * `features/over_http.ts`.
 */
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import type { HomeNode } from './home_node'
import { originOf } from './origin'
import type { Share } from './shares'

export interface HttpRequest {
  /** What follows the path, for one that ends with "/"; as it was sent. */
  readonly rest: string
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  /** Ends a long answer when whoever asked has gone. */
  readonly gone: AbortSignal
  /** The body as text; one with more bytes is refused. */
  body(mostBytes: number): Promise<string>
}

export interface HttpAnswer {
  /** 200 unless it says otherwise. */
  readonly status?: number
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string | Uint8Array
}

export interface HttpPath {
  readonly method: 'GET' | 'POST'
  /** Such as "/join". One that ends with "/" stands for everything below it: "/hooks/". */
  readonly path: string
  answer(request: HttpRequest, node: HomeNode): HttpAnswer | Promise<HttpAnswer>
}

class TooLarge extends Error {}

const readBody = async (request: IncomingMessage, mostBytes: number, memory: Share) => {
  const pieces: Buffer[] = []
  let size = 0
  // whoever sent too much is still told so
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
  // whatever stands in a request line: much of it is no address
  const [address = '', query] = (request.url ?? '').split('?', 2)
  const found = paths.filter(({ path }) => (path.endsWith('/') ? address.startsWith(path) : address === path))
  const method = request.method === 'HEAD' ? 'GET' : request.method
  const asked = found.find((each) => each.method === method)
  if (!asked) return { status: found.length > 0 ? 405 : 404 }
  return asked.answer(
    {
      rest: address.slice(asked.path.length),
      query: new URLSearchParams(query),
      headers: request.headers,
      gone,
      body: (mostBytes) => readBody(request, mostBytes, memory),
    },
    node,
  )
}

export const answerHttp = async (
  request: IncomingMessage,
  response: ServerResponse,
  paths: readonly HttpPath[],
  node: HomeNode,
) => {
  const gone = new AbortController()
  // what is asked for tells programs at one address apart
  const memory = node.memory.share({ from: originOf(request), accountId: request.url }, () => request.destroy())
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
  // until it is read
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
