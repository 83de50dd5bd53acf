/**
 * Signals are passed on and never stored: who types, who speaks, who calls, what moves on a table. A signal goes to those who
 * have a scope open, or to one account or device among them.
 */
import { encode, type Lasting, nothing, text } from '../../src/core_bridge/wire'
import { ChannelRight } from '../model/community'
import { field, growing } from '../model/growing'

interface Options {
  /** What its sender must be allowed in the channel at this moment; seeing it is enough otherwise. With 0 only nodes say it. */
  readonly right?: number
  /** In encrypted channels it is sealed under the channel's key and signed by its device, as messages are. */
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

/** What the node itself says has no sender. */
export const saidByNode = <T>({ number, codec }: SignalKind<T>, scope: string, value: T) => ({
  number,
  scope,
  from: '',
  device: '',
  content: encode(codec, value),
})

/** A picture's piece fits; more goes in several. */
export const largestSignal = 300 * 1024

/** Told again and again while somebody writes. */
export const typing = signalKind(1, nothing, { right: ChannelRight.send })

/** Nobody can have answered before: the answer is sealed and signed, so its page is there now. */
const Question = growing({ question: field(1, text) })
export const areYouThere = signalKind(2, Question)
export const hereIAm = signalKind(3, Question, { sealed: true })
