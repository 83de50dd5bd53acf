import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { fetchFromWeb, isPublicAddress, postToWeb } from './web'

const server = createServer((request, response) => {
  const { port } = server.address() as AddressInfo
  switch (request.url) {
    case '/moved':
      response.writeHead(302, { location: '/page' }).end()
      break
    case '/circle':
      response.writeHead(302, { location: '/circle' }).end()
      break
    case '/inwards':
      response.writeHead(302, { location: `http://localhost:${port}/page` }).end()
      break
    case '/to-file':
      response.writeHead(302, { location: 'file:///etc/passwd' }).end()
      break
    case '/endless':
      response.writeHead(200)
      // Each write is larger than the stream's buffer limit, so `drain` follows it and causes the
      // next one.
      response.on('drain', () => response.write(Buffer.alloc(100_000)))
      response.write(Buffer.alloc(100_000))
      break
    case '/silent':
      break
    default:
      response.writeHead(200, { 'content-type': 'text/html' }).end(`page of ${port}`)
  }
})
const at = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`
const limits = { mostBytes: 250_000, timeoutMs: 30_000, allowsPrivate: true }

beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

test('redirects are followed, and time and size are limited', async () => {
  const page = await fetchFromWeb(at('/moved'), limits)
  expect(page).toMatchObject({ address: at('/page'), ok: true, type: 'text/html', isWhole: true })
  expect(await fetchFromWeb(at('/endless'), limits)).toMatchObject({ isWhole: false, content: { length: 250_000 } })
  // The circle ends after six requests, the first and five redirects; the file address fails
  // because its protocol is neither HTTP nor HTTPS.
  for (const path of ['/circle', '/to-file']) await expect(fetchFromWeb(at(path), limits)).rejects.toThrow()
  await expect(fetchFromWeb(at('/silent'), { ...limits, timeoutMs: 50 })).rejects.toThrow()
})

test('nothing is fetched from private addresses, however they are written', async () => {
  const { port } = server.address() as AddressInfo
  for (const host of ['127.0.0.1', 'localhost', '2130706433', '0x7f.1', '[::1]', '[::ffff:127.0.0.1]', '0.0.0.0']) {
    const wanted = fetchFromWeb(`http://${host}:${port}/page`, { ...limits, allowsPrivate: false })
    await expect(wanted, host).rejects.toThrow('no public address')
  }
  // an allowed private address may not redirect to another one
  await expect(fetchFromWeb(at('/inwards'), limits)).rejects.toThrow('no public address')
  const refused = [
    '10.1.2.3',
    '169.254.169.254',
    '192.168.0.1',
    '100.64.0.1',
    'fe80::1',
    'fd00::1',
    '2002:7f00:1::',
    '',
  ]
  expect(refused.filter(isPublicAddress)).toEqual([])
  expect(['9.9.9.9', '172.15.0.1', '2620:fe::fe'].every(isPublicAddress)).toBe(true)
})

test('posting follows no redirects and reaches no private address', async () => {
  const post = (address: string, allowsPrivate: boolean) =>
    postToWeb(address, '{}', {}, { timeoutMs: 30_000, allowsPrivate })
  expect(await post(at('/page'), true)).toBe('')
  // An answer outside 200 to 299 is returned as text, not thrown.
  expect(await post(at('/moved'), true)).toContain('answered 302')
  await expect(post(at('/page'), false)).rejects.toThrow('no public address')
})
