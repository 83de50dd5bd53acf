/** Who is there and who types, as the nodes pass it on. */
import type { Status } from '../../src/core_bridge/core'
import type { News } from '../protocol/node_operations'

/** Typing is told again and again; without more it ends. */
const typingMs = 6000

export class PeopleOnline {
  /** By the node that told it, since each knows its own communities. */
  readonly #statuses = new Map<string, Map<string, Status>>()
  /** By channel: who types, and until when without hearing more. */
  readonly #typing = new Map<string, Map<string, number>>()

  constructor(private readonly me: string) {}

  /** Takes what a node told; true when somebody is shown as something else. */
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
      } else known.set(userId, status)
      isNews = true
    }
    return isNews
  }

  types(scope: string, userId: string) {
    const typing = this.#typing.get(scope) ?? new Map<string, number>()
    this.#typing.set(scope, typing.set(userId, performance.now() + typingMs))
  }

  /** While a node is away nobody there is known to be there but oneself. */
  lost(address: string) {
    const own = this.#statuses.get(address)?.get(this.me)
    this.#statuses.set(address, new Map(own === undefined ? [] : [[this.me, own]]))
  }

  /** Whoever has written something isn't typing it any more. */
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
