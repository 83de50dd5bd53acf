/*
 * Connects real sockets to a local server to see whom `Arriving` closes once unfinished messages
 * exceed 3,000,000 bytes.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { Arriving } from './arriving'

test('people who never finish their messages are disconnected before these fill the memory, and nobody else', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  const arriving = new Arriving(3_000_000)
  server.on('connection', (messages, { socket }) => arriving.follow(socket, messages))
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const open = async () => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`)
    await once(socket, 'open')
    return socket
  }
  const ada = await open()
  const flood = await Promise.all(Array.from({ length: 5 }, open))
  // `fin: false` leaves the message unfinished, so its 900,000 bytes keep counting.
  for (const socket of flood) socket.on('error', () => {}).send(new Uint8Array(900_000), { fin: false })
  // what has been read doesn't count any more
  for (let i = 0; i < 10; i++) ada.send(new Uint8Array(500_000))
  const countOpen = () => flood.filter(({ readyState }) => readyState === WebSocket.OPEN).length
  // Three unfinished messages make 2,700,000 bytes and fit, four make 3,600,000 and don't.
  await expect.poll(countOpen).toBeLessThan(4)
  expect(ada.readyState).toBe(WebSocket.OPEN)
  for (const socket of server.clients) socket.terminate()
  server.close()
})
