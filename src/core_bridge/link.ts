/**
 * Calls operations of the host or a node over a WebSocket. The page has one link to its host and one to each node. A request is
 * its id, the operation's number and the arguments. Replies may come in any order.
 */
import { CoreError, messageOf, type Refusal } from './native_core'
import { decodeReply, type Operation, Reply } from './operations'
import { timed } from './trace'
import { type Codec, encode, type Fields, type FieldValues, fields, Reader, text, Writer, written } from './wire'

export type RemoteOperation<A, R> = Omit<Operation<A, R>, 'canFail'>

export const remoteOperation = <F extends Fields, R>(
  number: number,
  name: string,
  args: F,
  result: Codec<R>,
): RemoteOperation<FieldValues<F>, R> => ({ number, name, args: fields(args), result })

/** The common part of the browser's sockets and those of the package `ws`. */
interface LinkSocket {
  binaryType: string
  readonly readyState: number
  send(data: Uint8Array<ArrayBuffer>): void
  close(): void
  onopen: ((event: never) => void) | null
  onmessage: ((event: never) => void) | null
  onclose: ((event: never) => void) | null
  onerror: ((event: never) => void) | null
}

/** The other side can't be reached. It may or may not have received the last requests. */
export class ConnectionLost extends CoreError {}

const lost = () => new ConnectionLost('the connection is gone')

interface Waiting {
  answer(reply: Uint8Array): void
  fail(error: unknown): void
}

export class Link {
  readonly #socket: LinkSocket
  readonly #waiting = new Map<number, Waiting>()
  #nextId = 1
  #closed = false

  /** Called once, when the connection has broken or `close` was called. */
  onClose: (() => void) | undefined

  private constructor(socket: LinkSocket) {
    this.#socket = socket
    socket.onmessage = ({ data }: { data: unknown }) => this.#receive(new Uint8Array(data as ArrayBuffer))
    socket.onclose = () => this.#end()
    socket.onerror = () => this.#end()
  }

  static open(socket: LinkSocket, address: string, timeoutMs = 10_000) {
    socket.binaryType = 'arraybuffer'
    return new Promise<Link>((resolve, reject) => {
      const fail = (message: Refusal) => {
        clearTimeout(timer)
        socket.onopen = socket.onclose = null
        // closing a socket that is still connecting causes one more error, and `ws` throws errors that nobody listens to
        socket.onerror = () => {}
        socket.close()
        reject(new ConnectionLost(message))
      }
      const timer = setTimeout(() => fail(`${address} did not answer in time`), timeoutMs)
      socket.onerror = socket.onclose = () => fail("couldn't reach that node")
      socket.onopen = () => {
        clearTimeout(timer)
        resolve(new Link(socket))
      }
    })
  }

  get closed() {
    return this.#closed
  }

  /** Sends arguments that are encoded already. Resolves with the undecoded reply, whose first byte is its kind (`Reply`). */
  sendEncoded(operation: number, args: Uint8Array): Promise<Uint8Array> {
    if (this.#closed) return Promise.reject(lost())
    const id = this.#nextId++
    const message = new Writer(args.length + 8)
    message.u32(id)
    message.u32(operation)
    message.raw(args)
    return new Promise((answer, fail) => {
      this.#waiting.set(id, { answer, fail })
      this.#socket.send(message.finish())
    })
  }

  async call<A, R>(operation: RemoteOperation<A, R>, args: A): Promise<R> {
    const bytes = encode(operation.args, args)
    const traced = timed(operation.name, bytes)
    const reply = traced(await this.sendEncoded(operation.number, bytes))
    return decodeReply({ result: operation.result, canFail: true }, reply)
  }

  close() {
    this.#socket.close()
    this.#end()
  }

  #receive(message: Uint8Array) {
    const id = new Reader(message).u32()
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    waiting?.answer(message.subarray(4))
  }

  #end() {
    if (this.#closed) return
    this.#closed = true
    for (const waiting of this.#waiting.values()) waiting.fail(lost())
    this.#waiting.clear()
    this.onClose?.()
  }
}

/** A reply that carries a result. */
export const dataReply = <R>(result: Codec<R>, value: R) =>
  written((out) => {
    out.byte(Reply.data)
    result.write(out, value)
  })

/** A reply with an error. Anything but a `CoreError` is a bug of the side that served the call, and is sent as a panic. */
export const errorReply = (error: unknown) => {
  const out = new Writer()
  out.byte(error instanceof CoreError ? Reply.error : Reply.panic)
  text.write(out, messageOf(error))
  return out.finish()
}
