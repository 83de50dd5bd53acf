/**
 * Declares the core's operations, once for both sides: number, arguments and result. The application calls the declared value,
 * and the core serves it.
 */
import { CoreError, CorePanic, NativeCore } from './native_core'
import { type Codec, decode, encode, type Fields, type FieldValues, fields, text } from './wire'

/** The first byte of every reply. */
export const Reply = { data: 0, error: 1, end: 2, panic: 3 } as const

export interface Operation<A, R> {
  /** The name it is exported under. */
  readonly name: string
  readonly number: number
  readonly args: Codec<A>
  readonly result: Codec<R>
  /** Whether the core may refuse it with a message. */
  readonly canFail: boolean
}

type Arguments<A> = keyof A extends never ? [] : [args: A]

type AsyncOperation<A, R> = Operation<A, R> & ((...args: Arguments<A>) => Promise<R>)
type SyncOperation<A, R> = Operation<A, R> & ((...args: Arguments<A>) => R)

/** Receives the events of a stream. Nothing more comes after `onEnd` or `onError`. */
export interface Listener {
  onEvent(event: string): void
  onError?(error: unknown): void
  onEnd?(): void
}

/** Starts the stream and returns a function that ends it. */
type StreamOperation = Operation<Record<never, never>, string> & ((listener: Listener) => () => void)

type Declaration<A, R> = Omit<Operation<A, R>, 'name'>

const declared = new Map<number, Declaration<unknown, unknown>>()

const declare = <A, R>(operation: Declaration<A, R>) => {
  if (declared.has(operation.number)) throw new Error(`operation ${operation.number} is declared twice`)
  declared.set(operation.number, operation)
  return operation
}

const names = new Map<number, string>()

/** Gives each operation the name under which its module exports it. */
export const nameOperations = (exported: Readonly<Record<string, object>>) => {
  for (const [name, value] of Object.entries(exported)) {
    if (!('number' in value) || typeof value.number !== 'number') continue
    Object.defineProperty(value, 'name', { value: name, enumerable: true })
    names.set(value.number, name)
  }
}

export const operationName = (number: number) => names.get(number) ?? `operation ${number}`

export const decodeReply = <R>(
  { result, canFail }: Pick<Operation<unknown, R>, 'result' | 'canFail'>,
  reply: Uint8Array,
): R => {
  const payload = reply.subarray(1)
  switch (reply[0]) {
    case Reply.data:
      return decode(result, payload)
    case Reply.error:
      if (!canFail) throw new Error(`an error reply for an operation that has none: ${reply.join(' ')}`)
      throw CoreError.withMessage(decode(text, payload))
    case Reply.end:
      throw new Error('the stream has ended')
    case Reply.panic:
      throw new CorePanic(decode(text, payload))
    default:
      throw new Error(`Unsupported message (action=${reply[0]})`)
  }
}

export const asyncOperation = <F extends Fields, R>(
  number: number,
  args: F,
  result: Codec<R>,
  { canFail = true } = {},
): AsyncOperation<FieldValues<F>, R> => {
  const operation = declare({ number, args: fields(args), result, canFail })
  const call = async (values = {} as FieldValues<F>) =>
    decodeReply(operation, await NativeCore.api.call(number, encode(operation.args, values)))
  return Object.assign(call, operation) as AsyncOperation<FieldValues<F>, R>
}

export const syncOperation = <F extends Fields, R>(
  number: number,
  args: F,
  result: Codec<R>,
  { canFail = false } = {},
): SyncOperation<FieldValues<F>, R> => {
  const operation = declare({ number, args: fields(args), result, canFail })
  const call = (values = {} as FieldValues<F>) =>
    decodeReply(operation, NativeCore.api.callSync(number, encode(operation.args, values)))
  return Object.assign(call, operation) as SyncOperation<FieldValues<F>, R>
}

export const streamOperation = (number: number): StreamOperation => {
  const operation = declare({ number, args: fields({}), result: text, canFail: true })
  const listen = ({ onEvent, onError, onEnd }: Listener) => {
    let open = true
    let stop = () => {} // replaced below, but the stream may end before that
    const end = () => {
      open = false
      stop()
    }
    stop = NativeCore.api.listen(number, (message) => {
      if (!open) return
      if (message[0] === Reply.end) {
        end()
        onEnd?.()
        return
      }
      let event: string
      try {
        event = decodeReply(operation, message)
      } catch (error) {
        end()
        onError?.(error)
        return
      }
      onEvent(event)
    })
    return end
  }
  return Object.assign(listen, operation)
}

/** A hash (FNV) of all declarations: application and core have the same one if they declare the same operations. */
export const contentHash = () => {
  let hash = 0x811c9dc5
  const add = (part: string) => {
    for (let i = 0; i < part.length; i++) hash = Math.imul(hash ^ part.charCodeAt(i), 0x01000193)
  }
  for (const number of [...declared.keys()].sort((a, b) => a - b)) {
    const operation = declared.get(number)
    if (operation) add(`${number}(${operation.args.type})${operation.result.type}${operation.canFail}`)
  }
  return hash | 0
}
