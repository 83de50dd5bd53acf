/**
 * The relay: a process that does nothing but pass on sound and pictures, so that the node's other work never delays them. It
 * gets its sockets from the node, and ends with it.
 */
import { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { WebSocketServer } from 'ws'
import { socketLimits } from '../protocol/socket_limits'
import { Arriving } from './arriving'
import type { FromRelay, ToRelay, Way } from './messages'
import { PictureRelay } from './picture_relay'
import { Routes } from './routes'
import { SoundRelay } from './sound_relay'
import { VoicePort } from './voice_port'

/** Errors are ignored: they mean that the node has ended, and this process ends with it. */
const say = (said: FromRelay) => process.send?.(said, undefined, undefined, () => {})

const portNumber = Number(process.argv[2])
const voicePort = portNumber ? await VoicePort.open(portNumber) : undefined
const routes = new Routes()
const relays = {
  sound: new SoundRelay(routes, (seat, state) => say({ says: 'socket', way: 'sound', seat, state }), voicePort),
  pictures: new PictureRelay(routes, (seat, state) => say({ says: 'socket', way: 'pictures', seat, state })),
}
const server = new WebSocketServer({ noServer: true, ...socketLimits })
/** Far more than all streams of a node need. */
const arriving = new Arriving(64 * 1024 ** 2)
/** Sockets that the node has sent and still reads from: they are opened when it has released them. */
const pending = new Map<
  number,
  { readonly socket: Socket; readonly request: IncomingMessage; seat: number; way: Way }
>()

const open = (number: number) => {
  const received = pending.get(number)
  pending.delete(number)
  if (!received) return
  const { socket, request, seat, way } = received
  // the person may have left the call while the socket was on its way
  if (!routes.has(seat)) return socket.destroy()
  server.handleUpgrade(request, socket, Buffer.alloc(0), (opened) => {
    arriving.follow(socket, opened)
    relays[way].connect(opened, seat)
  })
}

process.on('message', (message: ToRelay, socket: Socket | undefined) => {
  if (message.does === 'update') {
    const { leftSeats, unwatched } = routes.update(message)
    for (const relay of Object.values(relays)) for (const seat of leftSeats) relay.leave(seat)
    for (const flow of unwatched) relays.pictures.tellWatcherCount(flow)
  } else if (message.does === 'watch') {
    relays.pictures.watch(message.watcher, message)
  } else if (message.does === 'open') {
    open(message.socket)
  } else if (message.does === 'take') {
    // the socket is missing if it was closed on the way
    if (socket) {
      socket.on('error', () => socket.destroy())
      const request = Object.assign(new IncomingMessage(socket), message.request)
      pending.set(message.socket, { ...message, socket, request })
    }
    say({ says: 'taken', socket: message.socket })
  }
})
process.on('disconnect', () => process.exit())
// ignored: the node ends at these signals, and the relay ends when the node does
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => {})
