/** Receives on several sockets, in a thread of its own, so that only the node's side is measured. */
import { once } from 'node:events'
import { parentPort, workerData } from 'node:worker_threads'
import { WebSocket } from 'ws'

const sockets = workerData.map((address) => new WebSocket(address))
await Promise.all(sockets.map((socket) => once(socket, 'open')))
parentPort.postMessage('open')
