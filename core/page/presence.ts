/** Who is online and who is typing, as the nodes report it. */
import type { Status } from '../../src/core_bridge/core'
import type { News } from '../protocol/node_operations'

/** While somebody types, their page repeats the signal. Without a new one, typing ends after this time. */
const typingMs = 6000

export class PeopleOnline {
  /** By node, because each knows only the people in its own communities. */
  readonly #statuses = new Map<string, Map<string, Status>>()
  /** By channel: who is typing, and until when that holds without a new signal. */
  readonly #typing = new Map<string, Map<string, number>>()

  /** Called when somebody goes offline. */
  onGone = (_userId: string) => {}

  constructor(private readonly me: string) {}

  /** Applies the statuses that a node has sent; an empty one means offline. True if any of them has changed. */
  apply(address: string, statuses: News['statuses']) {
    let isNews = false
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
    const own = this.#statuses.get(address)?.get(this.me)
    this.#statuses.set(address, new Map(own === undefined ? [] : [[this.me, own]]))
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
