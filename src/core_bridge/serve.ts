/**
 * The serving side of operations: a table with a handler for each number. Handlers get the decoded arguments and return the
 * result, or a promise of it. What they throw reaches the caller as the operation's error.
 */
import { dataReply, errorReply } from './link'
import { CoreError } from './native_core'
import type { Operation } from './operations'
import { timed, traceFault } from './trace'
import { type Codec, decode, Reader, Writer } from './wire'

/** Every declared operation has a name, but the types of some callers leave it out. */
type Declared<A, R> = Pick<Operation<A, R>, 'number' | 'args' | 'result'> & { readonly name?: string }

interface Served<C> {
  readonly name: string
  readonly result: Codec<unknown>
  run(args: Uint8Array, context: C): unknown
}

/** `C` is what every handler is given besides its arguments, such as the connection that asked. */
export class OperationTable<C = void> {
  readonly #served = new Map<number, Served<C>>()

  serve<A, R>(operation: Declared<A, R>, handler: (args: A, context: C) => R | Promise<R>) {
    if (this.#served.has(operation.number)) throw new Error(`operation ${operation.number} is served twice`)
    this.#served.set(operation.number, {
      name: operation.name ?? `operation ${operation.number}`,
      result: operation.result,
      run: (args, context) => handler(decode(operation.args, args), context),
    })
  }

  serves(number: number) {
    return this.#served.has(number)
  }

  async answer(number: number, args: Uint8Array, context: C): Promise<Uint8Array> {
    const traced = timed(this.#nameOf(number), args)
    try {
      const served = this.#find(number)
      return traced(dataReply(served.result, await served.run(args, context)))
    } catch (error) {
      return traced(this.#refuse(number, error))
    }
  }

  answerSync(number: number, args: Uint8Array, context: C): Uint8Array {
    const traced = timed(this.#nameOf(number), args)
    try {
      const served = this.#find(number)
      return traced(dataReply(served.result, served.run(args, context)))
    } catch (error) {
      return traced(this.#refuse(number, error))
    }
  }

  #nameOf(number: number) {
    return this.#served.get(number)?.name ?? `unknown operation ${number}`
  }

  #refuse(number: number, error: unknown) {
    traceFault(this.#nameOf(number), error)
    return errorReply(error)
  }

  #find(number: number) {
    const served = this.#served.get(number)
    if (!served) throw new CoreError('unsupported request')
    return served
  }
}

/**
 * Serves one request of a link: calls `answer` with the operation's number and arguments, and returns the message to send back.
 */
export const answerLink = async (
  message: Uint8Array,
  answer: (operation: number, args: Uint8Array) => Promise<Uint8Array>,
) => {
  const from = new Reader(message)
  const id = from.u32()
  const reply = await answer(from.u32(), from.rest())
  const out = new Writer(reply.length + 4)
  out.u32(id)
  out.raw(reply)
  return out.finish()
}
