/**
 * What the node and its relay, the process that passes on sound and pictures, say to each other. The node decides who gets
 * what from whom (`features/voice/audience.ts`); the relay is only told the outcome. People are the numbers of their seats.
 */
import type { IncomingMessage } from 'node:http'

/** Everybody in a talk has a socket for sound, and one for pictures while they need it. */
export type Way = 'sound' | 'pictures'

/** What somebody sends as one stream, and who gets it. */
export interface Flow {
  readonly from: number
  readonly stream: number
  readonly to: readonly number[]
}

/** A talk as it is from now on: whoever isn't there any more is cut off, and what isn't named goes nowhere. */
export interface Talk {
  readonly room: string
  readonly seats: readonly number[]
  readonly flows: readonly Flow[]
}

export type Told =
  | ({ readonly does: 'talk' } & Talk)
  /** Somebody begins to watch, or has lost track: pictures come from the next key picture on. */
  | { readonly does: 'watch'; readonly watcher: number; readonly from: number; readonly stream: number }
  /** Comes with a socket, which is to wait until the node has let go of it: two processes would both read from it. */
  | {
      readonly does: 'take'
      readonly socket: number
      readonly seat: number
      readonly way: Way
      readonly request: Pick<IncomingMessage, 'method' | 'url' | 'headers'>
    }
  | { readonly does: 'open'; readonly socket: number }

/** One that was lost may come back; one whose page was closed won't. */
export type SocketState = 'open' | 'lost' | 'closed'

export type Said =
  | { readonly says: 'taken'; readonly socket: number }
  | { readonly says: 'socket'; readonly way: Way; readonly seat: number; readonly state: SocketState }
