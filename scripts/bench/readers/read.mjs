/** Receives on several sockets, in a thread of its own, so that only the node's side is measured. */
import { parentPort, workerData } from 'node:worker_threads'
import { WebSocket } from 'ws'

let waiting = workerData.length
for (const address of workerData) {
  new WebSocket(address).on('open', () => --waiting === 0 && parentPort.postMessage('open')).on('message', () => {})
}
