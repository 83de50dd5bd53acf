/*
 * Runs real nodes against a small local HTTP server that plays the GIF service, and checks the way
 * of a GIF from search to message to reader. The server records each request, so the tests can
 * tell what the service learns and when it is asked at all. Its address is known only once it
 * listens, so it is set before the first test and read when an answer is built.
 */
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { Stranger } from '../../../tests/stranger'
import { readGif } from '../../protocol/file_operations'

const picture = noisyPng(300, 300)
const requests: IncomingMessage[] = []

/** A GIF service that accepts only one key. */
const service = createServer((request, response) => {
  requests.push(request)
  // The paths stand for a real picture, a page that isn't one, and a body that never ends. Its
  // 4,900,000 bytes stay below the node's limit of 5,242,880, so the fetch is neither complete nor
  // too big and keeps holding memory.
  if (request.url === '/cat.webp') response.end(picture)
  else if (request.url === '/page.webp') response.end('<html>')
  else if (request.url?.startsWith('/endless')) response.write(Buffer.alloc(4_900_000))
  else if (request.url?.startsWith('/api/v1/the-key/')) {
    const rendition = (name: string, width: number) => ({
      webp: { url: `${address}/${name}`, width, height: width / 2 },
    })
    const cat = { id: 7, title: 'Cat', file: { md: rendition('cat.webp', 498), sm: rendition('small.webp', 220) } }
    // The advertisement has no `file`, so the node must leave it out of the results.
    response.end(JSON.stringify({ result: true, data: { data: [{ type: 'ad' }, cat], has_next: true } }))
  } else response.writeHead(401).end('{"result":false}')
})
let address: string

beforeAll(async () => {
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  vi.stubEnv('VELWYN_GIF_SERVICE', address)
})
afterAll(() => {
  service.close()
})

test('GIFs are searched through the home node, sent sealed, and stay on the device', async () => {
  vi.stubEnv('VELWYN_GIF_KEY', 'the-key')
  const node = await TestNode.start()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { items } = await anna.ask(core.gifSearch, { stickers: false, query: 'cat & dog', page: 1 })
  expect(items).toEqual([
    {
      id: '7',
      title: 'Cat',
      address: `${address}/cat.webp`,
      preview: `${address}/small.webp`,
      width: 498,
      height: 249,
    },
  ])
  expect(requests[0]?.url).toMatch(/^\/api\/v1\/the-key\/gifs\/search\?q=cat\+%26\+dog&/)
  for (const { rawHeaders } of requests) expect(String(rawHeaders)).not.toContain(anna.id)

  const [gif] = items
  if (!gif) throw new Error('nothing found')
  await anna.ask(core.sendGif, { ...room, gif, text: 'look' })
  // Counted after sending, which may still load the GIF from the service. Reading it must add
  // nothing.
  const before = requests.length
  const [line] = await room.lines(ben)
  expect(line).toMatchObject({ text: 'look', gif: { title: 'Cat', width: 498, height: 249 } })
  // the GIF came encrypted with the message: the service isn't asked again
  const shown = { address: line?.gif?.address ?? '' }
  expect(Buffer.compare(await ben.ask(core.gifBytes, shown), picture)).toBe(0)
  await node.kill()
  expect(Buffer.compare(await ben.ask(core.gifBytes, shown), picture)).toBe(0)
  expect(Buffer.compare(await anna.ask(core.gifBytes, gif), picture)).toBe(0)
  expect(requests).toHaveLength(before)

  await node.start()
  const fetched = (path: string) => ben.ask(core.gifBytes, { address: path })
  await expect(fetched('https://example.org/cat.gif')).rejects.toThrow('not a GIF address')
  await expect(fetched('https://notklipy.com/cat.gif')).rejects.toThrow('not a GIF address')
  // Both addresses belong to the service, so the answer decides: the first has no picture header,
  // the second gets status 401.
  await expect(fetched(`${address}/page.webp`)).rejects.toThrow('GIF unreachable')
  await expect(fetched(`${address}/gone.webp`)).rejects.toThrow('GIF unreachable')
  await node.end()
})

test('without a key the node says so, and with a wrong one too', async () => {
  for (const [key, refusal] of [
    ['', "GIFs aren't set up on this node"],
    ['wrong', 'GIF service unreachable'],
  ] as const) {
    // A wrong key gets JSON without `data`, so reading the results throws, and the node turns that
    // into its refusal.
    vi.stubEnv('VELWYN_GIF_KEY', key)
    const node = await TestNode.start()
    const [anna] = await Person.gather(node, 'Anna')
    await expect(anna.ask(core.gifSearch, { stickers: true, query: '', page: 1 })).rejects.toThrow(refusal)
    await node.end()
  }
})

test('many requests for GIFs at once can’t use up the memory of the node, even if they ask only for the end of each GIF', async () => {
  const node = await TestNode.start()
  const eve = await Stranger.create(node.address)
  const refusals: string[] = []
  for (let i = 0; i < 20; i++) {
    // Each address differs, since requests for the same one would share a cached fetch. One byte
    // is asked for, but the node loads the whole GIF.
    const asked = { address: `${address}/endless${i}`, from: 1, most: 1 }
    // Not awaited, so that all 20 run together. They stay far below the 600 a minute that the node
    // allows, so a refusal with this message comes from the memory limit.
    eve.links.ask(node.address, readGif, asked).catch(({ message }) => refusals.push(message))
  }
  // the others end later, because the service goes on and on
  const tooMany = () => refusals.filter((message) => message === 'too many GIF requests; wait a minute')
  await expect.poll(() => tooMany().length).toBeGreaterThan(10)
  await node.end()
})
