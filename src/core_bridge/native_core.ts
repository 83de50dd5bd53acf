/** The application's single way to its core: connected once at start-up, asked by every operation. */
import type { KnownError } from '../l10n/gen/errors'

/** By the first words of these the application knows what to do. */
type Signalled =
  | 'DEVICE_REMOVED: this device was removed from the account'
  | 'KEY_UNAVAILABLE: bad device key'
  | 'KEY_UNAVAILABLE: no keys'
  | 'unsupported request'

export type Refusal = KnownError | Signalled

export interface CoreLibrary {
  readonly contentHash: number
  call(operation: number, args: Uint8Array): Promise<Uint8Array>
  callSync(operation: number, args: Uint8Array): Uint8Array
  /** Starts a stream whose messages are handed to `post`; the answer ends it. */
  listen(operation: number, post: (message: Uint8Array) => void): () => void
}

/**
 * The core refused an operation; `message` is its English text, which `errorText` translates. Whoever refuses can use only
 * the catalogue's texts: others would be read in English everywhere.
 */
export class CoreError extends Error {
  override readonly name = 'CoreError'

  constructor(message?: Refusal) {
    super(message)
  }

  /** As another side said it, whatever that is. */
  static told(message: string) {
    const error = new CoreError()
    error.message = message
    return error
  }

  override toString() {
    return `CoreError(${this.message})`
  }
}

/** Whoever decides by a refusal names it as it is written. */
export const isRefusal = (error: unknown, refusal: Refusal) => error instanceof CoreError && error.message === refusal

/** The core broke while it worked on an operation. */
export class CorePanic extends Error {
  override readonly name = 'CorePanic'
  override toString() {
    return `CorePanic(${this.message})`
  }
}

/** What an error says, whatever was thrown. */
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
