/*
 * Sends requests over real connections through the request handler, and checks who waits for whom
 * and what is refused. The node is an object with only `memory` and `turns`, cast to `HomeNode`,
 * so a path used here can rely on nothing else in it. The tests share the server, the turns and
 * the count of expensive answers, so that count is only compared with its value before.
 */
import { once } from 'node:events'
import { Agent, createServer, get } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { HomeNode } from './home_node'
import { answerHttp, type HttpPath } from './http'
import { Shares } from './shares'
import { Turns } from './turns'

const paths: readonly HttpPath[] = [
  {
    method: 'POST',
    path: '/echo/',
    // The limit counts bytes, not characters: "Grüße" has 5 characters but 7 bytes in UTF-8, which
    // still fits into 10.
    answer: async ({ rest, query, body }) => ({ body: `${rest} ${query.get('as')} ${await body(10)}` }),
  },
  {
    method: 'GET',
    path: '/expensive',
    answer: () => {
      expensive++
      // This keeps the thread busy on purpose. Awaiting a timer would leave it free for other
      // requests, and there would be nothing to share out.
      for (const began = performance.now(); performance.now() - began < 10; );
      return {}
    },
  },
  {
    method: 'GET',
    path: '/broken',
    answer: () => {
      throw new Error('broken')
    },
  },
]

let expensive = 0
const turns = new Turns()
const server = createServer((request, response) =>
  answerHttp(request, response, paths, { memory: new Shares({ whole: 1000 }), turns } as HomeNode),
)
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
})
afterAll(() => {
  server.close()
})

test('many slow requests don’t hold up a quick one', async () => {
  const { port } = server.address() as AddressInfo
  const slow = Array.from({ length: 150 }, () => {
    const line = connect(port, '127.0.0.1').on('error', () => {})
    // Nine bytes are announced and four sent, so the handler goes on waiting for the other five
    // while the quick request is answered.
    line.write('POST /echo/ HTTP/1.1\r\nHost: node\r\nContent-Length: 9\r\n\r\nslow')
    return line
  })
  await Promise.all(slow.map((line) => once(line, 'connect')))
  const answer = await fetch(`http://127.0.0.1:${port}/echo/`, { method: 'POST', body: 'quick' })
  expect(answer.status).toBe(200)
  for (const line of slow) line.destroy()
})

test('expensive requests from one address hold up neither one from another nor a page that signs in beside them', async () => {
  const { port } = server.address() as AddressInfo
  const [many, one] = [new Agent({ keepAlive: true }), new Agent({ keepAlive: true })]
  const ask = async (agent: Agent, address: string, path = '/expensive') => {
    const [answer] = await once(get({ port, path, agent, headers: { 'X-Forwarded-For': address } }), 'response')
    // Without reading the answer to its end, "end" would not come and the agent could not reuse
    // the connection.
    await once(answer.resume(), 'end')
  }
  // "/nothing" matches no path and gets its 404 before any turn is waited for, so warming up the
  // connections takes no turns.
  const flood = (path?: string) => Array.from({ length: 100 }, () => ask(many, '198.51.100.7', path))
  // opens the connections
  await Promise.all([...flood('/nothing'), ask(one, '192.0.2.1', '/nothing')])
  let done = 0
  const flooding = flood().map((asked) => asked.then(() => done++))
  await ask(one, '192.0.2.1')
  // Without an `accountId` this isn't the line of the flood, though the address is the same.
  await turns.wait({ from: '198.51.100.7' })
  expect(done).toBeLessThan(50)
  await Promise.all(flooding)
  for (const agent of [many, one]) agent.destroy()
})

test('the node does nothing for programs that have disconnected while they waited for their turn', async () => {
  const { port } = server.address() as AddressInfo
  const before = expensive
  const lines = Array.from({ length: 200 }, () => connect(port, '127.0.0.1').on('error', () => {}))
  const ask = (path: string) => {
    for (const line of lines) line.write(`GET ${path} HTTP/1.1\r\nHost: node\r\n\r\n`)
  }
  // An answer on each line shows that the server has accepted it, so the expensive requests
  // afterwards don't depend on connecting.
  const connected = lines.map((line) => once(line, 'data'))
  ask('/nothing')
  await Promise.all(connected)
  ask('/expensive')
  await expect.poll(() => expensive, { interval: 1 }).toBeGreaterThan(before)
  for (const line of lines) line.destroy()
  // by then the server has noticed it, and whoever asks now is the last in the line
  await wait(200)
  await turns.wait({ from: '127.0.0.1', accountId: 'programs' })
  // Requests whose connection closes while they wait end before their path is called, so well
  // under the 200 asked for are counted.
  expect(expensive - before).toBeLessThan(100)
})

test('a path gets the request’s rest, query and body up to its limit, and an error in a path is answered with 500', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const ask = async (path: string, body?: string) => {
    const { port } = server.address() as AddressInfo
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, body === undefined ? {} : { method: 'POST', body })
    return `${answer.status} ${await answer.text()}`
  }
  expect(await ask('/echo/one%2F2?as=text', 'Grüße')).toBe('200 one%2F2 text Grüße')
  // The body breaks the limit of 10 while it is being read. The connection has to stay open long
  // enough for the 413 to arrive.
  expect(await ask('/echo/', 'x'.repeat(1_000_000))).toBe('413 ')
  expect(await ask('/broken')).toBe('500 ')
  expect(await ask('/echo')).toBe('404 ')
})
