/** Signals: what pages send each other without storing it. Features send them and listen to them here. */
import { CoreError } from '../../src/core_bridge/native_core'
import { decode, encode } from '../../src/core_bridge/wire'
import { Owner } from '../../src/platform/owner'
import { mayInChannel } from '../model/community'
import { parseScope } from '../model/kind'
import { channel } from '../model/rows'
import { locked } from '../model/sealing'
import { passSignals, type Signal } from '../protocol/node_operations'
import { areYouThere, hereIAm, SealedSignal, type SignalKind, signalOf } from '../protocol/signals'
import { inMessages } from './in_messages'
import { type Moment, Moments } from './moments'
import type { NodeClient } from './node_client'
import { Throttle } from './throttle'

/**
 * Signals are sealed like rows. Their kind is then the signal's number plus this: higher than the kind of any row, so that no
 * node can pass a sealed row off as a signal, or the reverse.
 */
export const firstSignalKind = 1000

/** How often a device is asked whether it is there, and how often such a question is answered. */
const pauseMs = 1000
/**
 * Pages that get a sealed signal ask its sender whether it is there, because the signal could be an old one (`moments.ts`). This
 * page answers only for this long after it has sent one: by then even a slow line has delivered it.
 */
const answeredForMs = 30_000

export interface Received<T> {
  readonly node: NodeClient
  readonly scope: string
  /** The account and device that sent it. */
  readonly from: string
  readonly device: string
  readonly value: T
}

interface Waiting {
  readonly kind: SignalKind<unknown>
  readonly scope: string
  readonly to: string
  readonly content: Uint8Array
  readonly answer: (reached: number) => void
}

export class Signals extends Owner {
  readonly #moments = new Moments()
  readonly #throttle = new Throttle(this, pauseMs)
  readonly #listeners = new Map<number, Set<(received: Received<unknown>) => void>>()
  readonly #waiting = new Map<NodeClient, Waiting[]>()
  /** The latest batch for each node. The next one waits until it is sealed, so that signals are sent in order. */
  readonly #latestBatch = new WeakMap<NodeClient, Promise<unknown>>()
  /** When this page last sent a sealed signal, by the device, account or scope that got it. */
  readonly #sentAt = new Map<string, number>()
  /** The channels in which others see that this page is there, whatever the person's status. */
  readonly shownIn = new Set<string>()

  constructor(private readonly isInvisible = () => false) {
    super()
    this.on(areYouThere, ({ node, scope, from, device, value }) => {
      const isExpected = [scope, from, device].some(
        (to) => performance.now() - (this.#sentAt.get(to) ?? Number.NEGATIVE_INFINITY) < answeredForMs,
      )
      if (isExpected) this.#throttle.run(`answer ${device}`, () => this.send(node, hereIAm, scope, value, device))
    })
  }

  /** Whether others mustn't notice in this channel that the page is there. It then sends nothing there by itself. */
  isHiddenIn(scope: string) {
    return this.isInvisible() && !this.shownIn.has(scope)
  }

  /** Calls `act` for each signal of a kind. Returns a function that ends this. */
  on<T>(kind: SignalKind<T>, act: (received: Received<T>) => void) {
    const listener = (received: Received<unknown>) => act(received as Received<T>)
    const listeners = this.#listeners.get(kind.number) ?? new Set()
    this.#listeners.set(kind.number, listeners.add(listener))
    return () => {
      listeners.delete(listener)
    }
  }

  /**
   * Sends a signal to all pages that follow a scope at a node; with `to`, only to one account or device among them. Signals
   * that are sent at the same moment share a request. Returns how many pages it has reached: 0 if the node is offline.
   */
  send<T>(node: NodeClient, kind: SignalKind<T>, scope: string, value: T, to = ''): Promise<number> {
    const content = encode(kind.codec, value)
    return new Promise((answer) => {
      const waiting = this.#waiting.get(node) ?? []
      waiting.push({ kind, scope, to, content, answer })
      if (waiting.length > 1) return
      this.#waiting.set(node, waiting)
      const before = this.#latestBatch.get(node) ?? Promise.resolve()
      this.#latestBatch.set(
        node,
        before.then(() => this.#flush(node)),
      )
    })
  }

  /** Opens the signals of a node's answer and calls their listeners. */
  async deliver(node: NodeClient, signals: readonly Signal[]) {
    for (const signal of signals) {
      const { number, scope, from, device } = signal
      const kind = signalOf(number)
      const listeners = this.#listeners.get(number) ?? []
      if (!kind) continue
      try {
        const opened = await this.#open(node, kind, signal)
        if (!opened) continue
        const { content, moment } = opened
        if (moment && number === hereIAm.number) {
          this.#moments.answered(device, decode(hereIAm.codec, content).question, moment)
          continue
        }
        const value = decode(kind.codec, content)
        const act = () => {
          for (const listener of listeners) listener({ node, scope, from, device, value })
        }
        if (!moment) {
          act()
          continue
        }
        const mayAsk = !this.isHiddenIn(scope)
        const question = this.#moments.hear(device, { scope, moment, act }, mayAsk)
        if (question) {
          this.#throttle.run(`question ${device}`, () => this.send(node, areYouThere, scope, { question }, device))
        }
      } catch (error) {
        // a malformed signal doesn't stop the next one
        console.error(error)
      }
    }
  }

  async #flush(node: NodeClient) {
    const waiting = this.#waiting.get(node) ?? []
    this.#waiting.delete(node)
    const sealed = await Promise.all(waiting.map((one) => this.#seal(node, one).catch(() => undefined)))
    const ready = waiting.flatMap((one, i) => {
      const content = sealed[i]
      if (!content) one.answer(0)
      return content ? { ...one, content } : []
    })
    if (ready.length === 0) return
    // answers don't count: otherwise each would allow the next question
    for (const { kind, scope, to } of ready)
      if (kind.sealed && kind !== hereIAm) this.#sentAt.set(to || scope, performance.now())
    for (const some of inMessages(ready, ({ content }) => content.length)) this.#pass(node, some)
  }

  #pass(node: NodeClient, sealed: readonly Waiting[]) {
    const signals = sealed.map(({ kind, scope, to, content }) => ({ number: kind.number, scope, to, content }))
    node.call(passSignals, { signals }).then(
      (reached) => {
        for (const [i, { answer }] of sealed.entries()) answer(reached[i] ?? 0)
      },
      () => {
        for (const { answer } of sealed) answer(0)
      },
    )
  }

  /** The channel with whose key a signal is sealed; undefined if it is sent open. */
  #sealedIn(node: NodeClient, kind: SignalKind<unknown>, scope: string) {
    const { communityId, channelId } = parseScope(scope)
    if (!kind.sealed || channelId === undefined) return undefined
    const community = node.copy.communities.get(communityId)
    const channelRow = community?.get(channel, channelId)
    // don't treat an unknown channel as an open one: this node may not keep it, or it has just been closed
    if (!community || !channelRow) throw new CoreError('That channel no longer exists.')
    return channelRow.encrypted
      ? { community, channelId, kind: firstSignalKind + kind.number, belongsTo: '' }
      : undefined
  }

  async #seal(node: NodeClient, { kind, scope, content }: Waiting) {
    const identity = this.#sealedIn(node, kind, scope)
    if (!identity) return content
    const moment = this.#moments.next()
    const sealed = await node.sealWithSharedKey({ ...identity, id: moment.page, edition: moment.at }, content)
    return encode(SealedSignal, { ...sealed, ...moment })
  }

  async #open(node: NodeClient, kind: SignalKind<unknown>, { scope, from, device, content }: Signal) {
    const identity = this.#sealedIn(node, kind, scope)
    if (!identity) return { content }
    // the node may pass on signals of people who have left, or who lack the right
    const { community, channelId } = identity
    if (!community.speaksFor(from, device) || !mayInChannel(community, channelId, from, kind.right)) return undefined
    const { page, at, ...sealed } = decode(SealedSignal, content)
    const opened = await node.copy.sealing.open({ ...identity, id: page, edition: at }, from, device, sealed)
    const moment: Moment = { page, at }
    return opened && opened !== locked ? { content: opened, moment } : undefined
  }
}
