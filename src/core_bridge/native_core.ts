/** The application's single way to its core: connected once at start-up, asked by every operation. */

export interface CoreLibrary {
  readonly contentHash: number
  call(operation: number, args: Uint8Array): Promise<Uint8Array>
  callSync(operation: number, args: Uint8Array): Uint8Array
  /** Starts a stream whose messages are handed to `post`; the answer ends it. */
  listen(operation: number, post: (message: Uint8Array) => void): () => void
}

/** The core refused an operation; `message` is its English text, which `errorText` translates. */
export class CoreError extends Error {
  override readonly name = 'CoreError'
  override toString() {
    return `CoreError(${this.message})`
  }
}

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
