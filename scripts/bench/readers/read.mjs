/** Reads what comes on some sockets, in a thread of its own: only the node's side is to be measured. */
import { parentPort, workerData } from 'node:worker_threads'
import { WebSocket } from 'ws'

let waiting = workerData.length
for (const address of workerData) {
  new WebSocket(address).on('open', () => --waiting === 0 && parentPort.postMessage('open')).on('message', () => {})
}
