/**
 * Signals are passed on and never stored: who is typing, speaking or calling, and the moves in a game. A signal goes to those
 * who have a scope open, or to one account or device among them.
 */
import { bytes, encode, type Lasting, list, nothing, text, u64 } from '../../src/core_bridge/wire'
import { ChannelRight } from '../model/community'
import { field, growing } from '../model/growing'

interface Options {
  /**
   * The right that the sender needs in the channel at that moment, by default that to see it. With 0 only nodes can send the
   * signal.
   */
  readonly right?: number
  /** In encrypted channels the content is sealed with the channel's key and signed by the sender's device, as messages are. */
  readonly sealed?: boolean
}

export interface SignalKind<T> extends Required<Options> {
  readonly number: number
  readonly codec: Lasting<T>
}

const kinds = new Map<number, SignalKind<unknown>>()

export const signalKind = <T>(
  number: number,
  codec: Lasting<T>,
  { right = ChannelRight.view, sealed = false }: Options = {},
): SignalKind<T> => {
  if (kinds.has(number)) throw new Error(`signal ${number} is declared twice`)
  const declared = { number, codec, right, sealed }
  kinds.set(number, declared as SignalKind<unknown>)
  return declared
}

export const signalOf = (number: number) => kinds.get(number)

/** Makes a signal of the node itself, which has no sender. */
export const saidByNode = <T>({ number, codec }: SignalKind<T>, scope: string, value: T) => ({
  number,
  scope,
  from: '',
  device: '',
  content: encode(codec, value),
})

/** A sealed signal's content. `page` and `at` are the `Moment` at which it was sent (`page/moments.ts`). They are signed as its id and edition. */
export const SealedSignal = growing({
  keys: field(1, list(text)),
  box: field(2, bytes),
  signature: field(3, bytes),
  page: field(4, text),
  at: field(5, u64),
})

/** In bytes: enough for a piece of a picture. Larger content has to be sent in several signals. */
export const largestSignal = 300 * 1024

/** Sent repeatedly while somebody is typing. */
export const typing = signalKind(1, nothing, { right: ChannelRight.send })

/**
 * Asks a page whether it is connected now. Its answer contains the random `question` and is signed, so that no node can replay
 * an old one.
 */
const Question = growing({ question: field(1, text) })
export const areYouThere = signalKind(2, Question)
export const hereIAm = signalKind(3, Question, { sealed: true })
