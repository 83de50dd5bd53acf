/** The least work that a node could do for a message: write it to the disk and send it on. */
import { closeSync, fdatasyncSync, openSync, unlinkSync, writeSync } from 'node:fs'
import { parentPort, workerData as path } from 'node:worker_threads'
import { WebSocketServer } from 'ws'

const disk = openSync(path, 'w')
const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
server.on('connection', (socket) =>
  socket.on('message', (data) => {
    writeSync(disk, data)
    fdatasyncSync(disk)
    socket.send(data)
  }),
)
server.on('listening', () => parentPort.postMessage(server.address().port))
parentPort.on('message', () => {
  closeSync(disk)
  unlinkSync(path)
  process.exit()
})
