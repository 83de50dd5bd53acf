/** Streams: how much work many watchers are for the page that streams, and for the node. */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { WebSocket, WebSocketServer } from 'ws'
import { packetBytes, Stream } from '../../core/protocol/media'
import { PictureRelay } from '../../core/relay/picture_relay'
import { Routes } from '../../core/relay/routes'
import { windowSwitches } from '../../host/browser'
import { pageProcessorTime } from './browser/page_processor_time'
import { serve } from './browser/serve'
import { atMost, measure } from './shared/measure'

const { open, close } = await serve('streams_page', 'streamTo')

const costOfStreaming = async (watchers: number) => {
  const { page, close } = await open(...windowSwitches)
  const cost = await pageProcessorTime(page, () => page.evaluate((count) => streamTo(count), watchers))
  await close()
  return cost
}

await measure('streaming to 20 watchers, against one', atMost(1.5), async () => {
  const one = await costOfStreaming(1)
  return (await costOfStreaming(20)) / one
})
await close()

/** How many milliseconds the node works to pass on a thousand pictures to `count` watchers. */
const costOfRelaying = async (count: number) => {
  const watchers = Array.from({ length: count }, (_, i) => i + 2)
  const routes = new Routes()
  routes.update({
    room: 'cinema',
    seats: [1, ...watchers],
    flows: [{ from: 1, stream: Stream.screen, to: watchers }],
  })
  const relay = new PictureRelay(routes, () => {})
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  let workedMs = 0
  let startedAt = 0
  server.on('connection', (socket, { url }) => {
    // the relay adds its own handler between these two, and handlers run in the order in which they were added
    socket.on('message', () => {
      startedAt = performance.now()
    })
    relay.connect(socket, Number(url?.slice(1)))
    socket.on('message', () => {
      workedMs += performance.now() - startedAt
    })
  })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const addressOf = (seat: number) => `ws://127.0.0.1:${port}/${seat}`
  const readers = new Worker(join(import.meta.dirname, 'readers/read.mjs'), { workerData: watchers.map(addressOf) })
  await once(readers, 'message')
  const socket = new WebSocket(addressOf(1))
  await once(socket, 'open')
  for (let number = 1; number <= 1000; number++) {
    socket.send(packetBytes({ stream: Stream.screen, number, isKey: number === 1, box: new Uint8Array(10_000) }))
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  await readers.terminate()
  for (const client of server.clients) client.terminate()
  server.close()
  return workedMs
}

await measure('passing pictures on to one more watcher, against the first', atMost(0.5), async () => {
  // the first run is slower than all others
  await costOfRelaying(1)
  const one = await costOfRelaying(1)
  const nineteenMore = (await costOfRelaying(20)) - one
  return nineteenMore / 19 / one
})
