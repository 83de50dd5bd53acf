/*
 * Runs a real `PageServer` on the loopback interface and talks to it by HTTP, raw sockets and
 * WebSockets, as browsers and other starts do. `enter` goes through the entrance for the page's
 * address and cookie, and `get` and `openPage` build on it. One server, folder and link mailbox
 * serve the whole file, so a test has to leave the page in place and its sockets closed for those
 * that follow.
 */
import { once } from 'node:events'
import { mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { type IncomingHttpHeaders, request } from 'node:http'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { OperationTable } from '../src/core_bridge/serve'
import { handOverLink, linkMailbox } from './opened_links'
import { PageServer } from './page_server'

const folder = mkdtempSync(join(tmpdir(), 'velwyn-page-'))
/**
 * The environment value tries to close the script element that holds the start data, which the
 * first test relies on.
 */
const started = {
  environment: { VELWYN_HOME: '</script><script>alert(1)</script>' },
  dataDirectory: folder,
  accountStored: false,
  builtInHomeServer: 'http://127.0.0.1:1',
  version: '1',
  files: {},
}
const links = linkMailbox()
/**
 * Port 0 lets the system pick a free port, so `address` and `port` can be read only after `start`.
 */
const server = new PageServer({
  pages: folder,
  port: 0,
  operations: new OperationTable(),
  openLink: (link) => links.put(link),
  startData: (styleNonce) => ({ ...started, styleNonce }),
})

beforeAll(async () => {
  writeFileSync(join(folder, 'index.html'), '<head><!--start-data--></head>')
  await server.start()
})

afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * `request` doesn't follow redirects, so `enter` can see the 302 with its cookie. It also sends a
 * `Host` or `Origin` just as a test gives it.
 */
const ask = (address: URL | string, sent: Record<string, string> = {}) =>
  new Promise<{ status: number | undefined; headers: IncomingHttpHeaders; body: string }>((resolve, reject) => {
    const call = request(address, { headers: sent }, async (response) => {
      let body = ''
      for await (const chunk of response) body += chunk
      resolve({ status: response.statusCode, headers: response.headers, body })
    })
    call.on('error', reject)
    call.end()
  })

/** Opens the entrance as a browser does. Returns the page's address, and the headers with the cookie that it needs. */
const enter = async () => {
  const { headers } = await ask(server.address)
  // Only the part before the first ";" goes back to the server. `Path`, `HttpOnly` and `SameSite`
  // are instructions for the browser.
  const [ticket = ''] = headers['set-cookie']?.[0]?.split(';') ?? []
  return { page: new URL(headers.location ?? '', server.address).href, headers: { Cookie: ticket } }
}

/**
 * The path is resolved against the page's secret address: '' is the page itself, while '/' leaves
 * the secret out. Headers in `changed` win, so an empty `Cookie` replaces the valid one.
 */
const get = async (path: string, changed: Record<string, string> = {}) => {
  const { page, headers } = await enter()
  return ask(new URL(path, page), { ...headers, ...changed })
}

const openPage = async (origin?: string) => {
  const { page, headers } = await enter()
  return new WebSocket(new URL('host', page).href.replace('http', 'ws'), { headers, origin })
}

test('no value in the start data can end its script element', async () => {
  const { status, headers, body } = await get('')
  expect(status).toBe(200)
  expect(headers['content-security-policy']).toContain("default-src 'none'; script-src 'self'")
  expect(body.match(/<script/g)).toHaveLength(1)
  const data = /id="start-data">(.*)<\/script>/.exec(body)?.[1] ?? ''
  expect(JSON.parse(data)).toMatchObject(started)
})

test.each([
  ['without the secret', '/', {}],
  ['with another secret', `/${'0'.repeat(32)}/`, {}],
  ['under another name', '', { Host: 'velwyn.example' }],
  ['from another site', '', { Origin: 'http://velwyn.example' }],
  ['in a browser that was given the address of another', '', { Cookie: '' }],
])('a request %s is refused', async (_how, path, headers) => {
  expect((await get(path, headers)).status).toBe(403)
})

test('a window that is reloaded while an update is being built reloads itself until the page is built', async () => {
  renameSync(join(folder, 'index.html'), join(folder, 'before.html'))
  const { status, headers } = await get('')
  // The file is put back before anything is checked, so a failure here doesn't take the page away
  // from later tests.
  renameSync(join(folder, 'before.html'), join(folder, 'index.html'))
  expect([status, headers['refresh']]).toEqual([503, '1'])
  expect((await get('')).status).toBe(200)
})

test('nothing outside of the page can be read', async () => {
  // URL parsing keeps %2f as it is, so the dots reach the server instead of being resolved by the
  // client. The server doesn't decode them either: it sees one name that begins with ".." and
  // answers 404.
  expect((await get('..%2f..%2f..%2f..%2fetc%2fpasswd')).status).toBe(404)
})

test('a malformed request closes only its own connection', async () => {
  for (const line of ['GET //[ HTTP/1.1', 'GET http://[/ HTTP/1.1', 'GET %%% HTTP/1.1', 'OPTIONS * HTTP/1.1', '\0']) {
    const call = connect(server.port, '127.0.0.1')
    // These lines go through a raw socket because an HTTP client wouldn't send them. The right
    // `Host` takes those that Node can parse past the server's first check, to the handling of the
    // path.
    call.end(`${line}\r\nHost: ${new URL(server.address).host}\r\n\r\n`)
    await once(call.resume(), 'close')
  }
  const page = await openPage()
  await once(page, 'open')
  page.send('short')
  expect((await once(page, 'close'))[0]).toBe(1002)
  expect((await get('')).status).toBe(200)
})

test('a link from another start waits for the page; without a window the other start has to open one', async () => {
  const link = 'velwyn://web-login?code=1'
  // No page is connected now, so the answer is false, yet the link is kept for the next page. The
  // https address is refused and never enters the mailbox.
  expect(await handOverLink(server.address, link)).toBe(false)
  expect(await handOverLink(server.address, 'https://velwyn.example')).toBe(false)
  const page = await openPage()
  await once(page, 'open')
  const other = 'velwyn://other'
  expect(await handOverLink(server.address, other)).toBe(true)
  // A page that is already gone gets nothing and must not use up the links: the next call still
  // receives both, in order.
  expect(await links.take(AbortSignal.abort())).toEqual([])
  expect(await links.take(new AbortController().signal)).toEqual([link, other])
  page.close()
})

test('only the page itself may connect', async () => {
  const connectFrom = async (origin: string) => {
    const socket = await openPage(origin)
    return new Promise<string>((resolve) => {
      socket.on('open', () => {
        socket.close()
        resolve('open')
      })
      // The server destroys the socket without a handshake, which the client reports as an error.
      socket.on('error', () => resolve('refused'))
    })
  }
  expect(await connectFrom('http://velwyn.example')).toBe('refused')
  expect(await connectFrom(new URL(server.address).origin)).toBe('open')
})
