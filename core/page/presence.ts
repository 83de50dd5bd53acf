/** Who is online and who is typing, as the nodes report it. */
import type { Status } from '../../src/core_bridge/core'
import type { News } from '../protocol/node_operations'
import type { NodeCopy } from './node_copy'

/** While somebody types, their page repeats the signal. Without a new one, typing ends after this time. */
const typingMs = 6000

export class PeopleOnline {
  /** By node, because each knows only the people in its own communities. */
  readonly #statuses = new Map<string, Map<string, Status>>()
  /** The nodes that have sent news since they were last offline. */
  readonly #reached = new Set<string>()
  /** By channel: who is typing, and until when that holds without a new signal. */
  readonly #typing = new Map<string, Map<string, number>>()

  /** Called when somebody goes offline. */
  onGone = (_userId: string) => {}

  constructor(private readonly me: string) {}

  /** Applies the statuses that a node has sent. True if any of them has changed, or if the node was offline before. */
  apply(address: string, statuses: News['statuses']) {
    let isNews = !this.isReached(address)
    this.#reached.add(address)
    let known = this.#statuses.get(address)
    if (!known) {
      known = new Map()
      this.#statuses.set(address, known)
    }
    for (const { userId, status } of statuses) {
      if ((known.get(userId) ?? '') === status) continue
      if (status === '') {
        known.delete(userId)
        for (const typing of this.#typing.values()) typing.delete(userId)
        this.onGone(userId)
      } else known.set(userId, status)
      isNews = true
    }
    return isNews
  }

  types(scope: string, userId: string) {
    const typing = this.#typing.get(scope) ?? new Map<string, number>()
    this.#typing.set(scope, typing.set(userId, performance.now() + typingMs))
  }

  /** The node can't be reached: nobody there is shown as online any more, except this account itself. */
  lost(address: string) {
    this.#reached.delete(address)
    const own = this.#statuses.get(address)?.get(this.me)
    this.#statuses.set(address, new Map(own === undefined ? [] : [[this.me, own]]))
  }

  /**
   * Forgets people with whom this person no longer shares a community at a node: it doesn't tell any more when they go offline.
   * They may still be together at another node, to which the community has moved. True if there were any.
   */
  forgetStrangers(copy: Pick<NodeCopy, 'address' | 'isStranger'>) {
    const known = this.#statuses.get(copy.address)
    const strangers = [...(known?.keys() ?? [])].filter((userId) => userId !== this.me && copy.isStranger(userId))
    for (const userId of strangers) known?.delete(userId)
    return strangers.length > 0
  }

  isReached(address: string) {
    return this.#reached.has(address)
  }

  /** Somebody has sent a message, so they aren't typing any more. True if they were. */
  wrote(scope: string, userId: string) {
    return this.#typing.get(scope)?.delete(userId) ?? false
  }

  typing(scope: string) {
    const now = performance.now()
    return [...(this.#typing.get(scope) ?? [])].flatMap(([userId, until]) => (until > now ? userId : []))
  }

  get statuses() {
    const all = new Map([...this.#statuses.values()].flatMap((known) => [...known]))
    return [...all].map(([userId, status]) => ({ userId, status }))
  }
}
