/**
 * The messages between the node and its relay, the process that passes on sound and pictures. The node decides who receives
 * which stream (`features/voice/audience.ts`); the relay only carries that out. It knows people by the numbers of their seats.
 */
import type { IncomingMessage } from 'node:http'

/** Everybody in a call has a socket for sound, and one for pictures while they need it. */
export type Way = 'sound' | 'pictures'

/** One stream of somebody, and who receives it. */
export interface Flow {
  readonly from: number
  readonly stream: number
  readonly to: readonly number[]
}

/**
 * The present state of a call, which replaces the former one. Seats that aren't listed any more are disconnected, and streams
 * that aren't listed aren't passed on.
 */
export interface CallState {
  readonly room: string
  readonly seats: readonly number[]
  readonly flows: readonly Flow[]
}

export type ToRelay =
  | ({ readonly does: 'update' } & CallState)
  /** Somebody begins to watch a stream, or can't decode it any more: they continue with the next key picture. */
  | { readonly does: 'watch'; readonly watcher: number; readonly from: number; readonly stream: number }
  /** Comes with a socket. The relay mustn't read from it before `open`: until then the node still does. */
  | {
      readonly does: 'take'
      readonly socket: number
      readonly seat: number
      readonly way: Way
      readonly request: Pick<IncomingMessage, 'method' | 'url' | 'headers'>
    }
  | { readonly does: 'open'; readonly socket: number }

/** After `lost` the page may open another socket. `closed` means that the page itself was closed. */
export type SocketState = 'open' | 'lost' | 'closed'

export type FromRelay =
  | { readonly says: 'taken'; readonly socket: number }
  | { readonly says: 'socket'; readonly way: Way; readonly seat: number; readonly state: SocketState }
