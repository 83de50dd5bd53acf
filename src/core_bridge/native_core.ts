/**
 * The application's only connection to its core (`core/page`). It is set up once at start-up, and every operation uses it. The
 * errors below are thrown by the core, and recognised by the application.
 */
import type { KnownError } from '../l10n/gen/errors'

/** Errors that the application recognises by their text and reacts to. */
type Signalled =
  | 'DEVICE_REMOVED: this device was removed from the account'
  | 'KEY_UNAVAILABLE: bad device key'
  | 'KEY_UNAVAILABLE: no keys'
  | 'unsupported request'

export type Refusal = KnownError | Signalled

export interface CoreLibrary {
  /** The hash of all operations as the core declares them. The application's own has to be the same. */
  readonly contentHash: number
  call(operation: number, args: Uint8Array): Promise<Uint8Array>
  callSync(operation: number, args: Uint8Array): Uint8Array
  /** Starts a stream and hands its messages to `post`. Returns a function that ends it. */
  listen(operation: number, post: (message: Uint8Array) => void): () => void
}

/**
 * The core refused an operation. `message` is the English text, which `errorText` translates. The type allows only texts of the
 * catalogue, since all others would stay English in every language.
 */
export class CoreError extends Error {
  override readonly name = 'CoreError'

  constructor(message?: Refusal) {
    super(message)
  }

  /** For an error text that came from elsewhere, such as a node: it may be missing in the catalogue. */
  static withMessage(message: string) {
    const error = new CoreError()
    error.message = message
    return error
  }

  override toString() {
    return `CoreError(${this.message})`
  }
}

/** Whether an error is this refusal. The type makes sure that its text really exists. */
export const isRefusal = (error: unknown, refusal: Refusal) => error instanceof CoreError && error.message === refusal

/** The core failed with an unexpected error, which is a bug. */
export class CorePanic extends Error {
  override readonly name = 'CorePanic'
  override toString() {
    return `CorePanic(${this.message})`
  }
}

/** The message of anything that was thrown. */
export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

let connected: CoreLibrary | undefined

export const NativeCore = {
  init(library: CoreLibrary, expectedHash: number) {
    if (connected) throw new Error('The bridge to the core must not be initialised twice.')
    if (library.contentHash !== expectedHash) {
      throw new Error(
        `The application's interface is ${expectedHash}, the core's is ${library.contentHash}: the two are out of sync and must be rebuilt together.`,
      )
    }
    connected = library
  },

  get api(): CoreLibrary {
    if (!connected) throw new Error('The bridge to the core has not been initialised: call NativeCore.init first.')
    return connected
  },

  /** Lets a test connect the next core. */
  disconnect() {
    connected = undefined
  },
}
