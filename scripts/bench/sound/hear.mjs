/**
 * Two people in a voice channel, in a thread of their own. One speaks without a pause, and the other notes the longest time
 * without a packet. Each message to this thread asks for that time, since the last one.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { WebSocket } from 'ws'

// as in `Stream` of core/protocol/media.ts
const voice = 1
const echo = 0
const betweenPacketsMs = 20

const [speaker, hearer] = workerData.map((address) => new WebSocket(address))
const packet = (stream, number, length) => {
  const bytes = Buffer.alloc(5 + length)
  bytes.writeUInt8(stream)
  bytes.writeUInt32LE(number, 1)
  return bytes
}

let number = 0
setInterval(() => {
  if (speaker.readyState === WebSocket.OPEN) speaker.send(packet(voice, ++number, 120))
  // the node closes connections that send nothing for long
  if (hearer.readyState === WebSocket.OPEN && number % 100 === 0) hearer.send(packet(echo, number, 0))
}, betweenPacketsMs)

let heardAt
let longest = 0
hearer.on('message', (message) => {
  const stream = message[4] // the first four bytes are the sender's seat
  if (stream !== voice) return
  const now = performance.now()
  if (heardAt === undefined) parentPort.postMessage('heard')
  else longest = Math.max(longest, now - heardAt)
  heardAt = now
})
parentPort.on('message', () => {
  parentPort.postMessage(Math.max(longest, performance.now() - heardAt))
  longest = 0
})
