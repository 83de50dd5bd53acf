/** Takes the pages' connections and hands their questions to the node's operations. */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { answerLink, type OperationTable } from '../../src/core_bridge/serve'
import type { Connection } from './connection'

const largestMessage = 16 * 1024 * 1024
/** Time to sign in before the connection is closed. */
const patienceMs = 10_000
const mostStrangers = 200

export class NodeServer {
  readonly #server = createServer((_request, response) => response.writeHead(404).end())
  readonly #connections = new Set<Connection>()
  #idleSince = Date.now()

  get port() {
    return (this.#server.address() as AddressInfo).port
  }

  /** How long nobody has been signed in, in milliseconds. */
  get idleMs() {
    return [...this.#connections].some(({ signedIn }) => signedIn) ? 0 : Date.now() - this.#idleSince
  }

  async listen(port: number, host: string) {
    await new Promise<void>((resolve, reject) => {
      this.#server.once('error', reject)
      this.#server.listen(port, host, resolve)
    })
  }

  serve(table: OperationTable<Connection>) {
    const sockets = new WebSocketServer({ server: this.#server, maxPayload: largestMessage })
    sockets.on('connection', (socket) => {
      const strangers = [...this.#connections].filter(({ signedIn }) => !signedIn).length
      if (strangers >= mostStrangers) {
        socket.close(1013, 'too many connections')
        return
      }
      const connection: Connection = { challenge: undefined, signedIn: undefined }
      this.#connections.add(connection)
      const patience = setTimeout(() => {
        if (!connection.signedIn) socket.close(1008, 'log in first')
      }, patienceMs)
      socket.on('message', async (message: Buffer) => {
        try {
          socket.send(await answerLink(message, (operation, args) => table.answer(operation, args, connection)))
        } catch {
          socket.close(1002, 'not a request') // too short to name an operation
        }
      })
      socket.on('error', () => socket.close())
      socket.on('close', () => {
        clearTimeout(patience)
        this.#connections.delete(connection)
        this.#idleSince = Date.now()
      })
    })
  }
}
